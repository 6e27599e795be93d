import { useT } from '@renderer/lib/i18n'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { useMemo, useState } from 'react'
import { AfterStopReaderStrip } from './after-stop/AfterStopReaderStrip'
import { Chapters } from './Chapters'
import { goToMoment } from './go-to-heading'
import { Overview } from './Overview'
import { toParagraphs } from './paragraphs'
import { TranscriptText } from './TranscriptText'
import { findVoices } from './voices'
import { WhoSpoke } from './WhoSpoke'
import { type Wording, WordingChoice } from './WordingChoice'
import { readerWords } from './words'

/** In a narrow page the side column stands between the summary and the words. */
export function RecordingView({ detail }: { detail: RecordingDetail }) {
  const { t } = useT(readerWords)
  const { local } = detail
  const [wording, setWording] = useState<Wording>('original')
  const translation = detail.translatedSegments?.length ? detail.translatedSegments : null
  const segments = (wording === 'translation' && translation) || detail.segments
  const paragraphs = useMemo(() => toParagraphs(segments, local?.chapters ?? []), [segments, local?.chapters])
  const voices = findVoices(detail, (label) => t('readerSpeaker', { label }))

  return (
    <div className="@container">
      <AfterStopReaderStrip detail={detail} />
      <div className="grid @min-[54rem]:grid-cols-[minmax(0,48.75rem)_17rem] grid-cols-1 grid-rows-[auto_1fr] justify-between gap-x-12">
        <Overview detail={detail} onTimestampClick={(time) => goToMoment(paragraphs, time)} />
        <aside className="@min-[54rem]:sticky top-0 @min-[54rem]:col-start-2 @min-[54rem]:row-span-2 @min-[54rem]:row-start-1 -m-2 @min-[54rem]:max-h-[calc(100vh-10rem)] self-start overflow-y-auto p-2 *:mb-7">
          <WhoSpoke voices={voices} isPending={detail.speakersPending === true} />
          {local && <Chapters stagingId={local.stagingId} chapters={local.chapters} />}
        </aside>
        <TranscriptText
          paragraphs={paragraphs}
          voices={voices}
          chapters={local?.chapters ?? []}
          fullText={detail.fullText}
          controls={translation && <WordingChoice value={wording} onChange={setWording} />}
        />
      </div>
    </div>
  )
}
