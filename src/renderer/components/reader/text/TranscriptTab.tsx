import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useMemo, useState } from 'react'
import { findVoices } from '../speakers/voices'
import { readerWords } from '../words'
import { toParagraphs } from './paragraphs'
import { TranscriptText } from './TranscriptText'
import { type Wording, WordingChoice } from './WordingChoice'

export function TranscriptTab({ recording: { detail } }: { recording: OpenRecording }) {
  const { t } = useT(readerWords)
  const { local } = detail
  const [wording, setWording] = useState<Wording>('original')
  const translation = detail.translatedSegments?.length ? detail.translatedSegments : null
  const segments = (wording === 'translation' && translation) || detail.segments
  const paragraphs = useMemo(() => toParagraphs(segments, local?.chapters ?? []), [segments, local?.chapters])
  return (
    <TranscriptText
      paragraphs={paragraphs}
      voices={findVoices(detail, (label) => t('readerSpeaker', { label }))}
      chapters={local?.chapters ?? []}
      fullText={detail.fullText}
      controls={translation && <WordingChoice value={wording} onChange={setWording} />}
    />
  )
}
