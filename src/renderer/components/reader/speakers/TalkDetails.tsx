import { DiarizationMetrics } from '@renderer/components/transcript/speakers/DiarizationMetrics'
import { SpeakerTimeline } from '@renderer/components/transcript/speakers/SpeakerTimeline'
import { measureTalk } from '@renderer/components/transcript/speakers/talk-figures'
import { useSpeakerVoices } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { speakerFigureWords } from '@renderer/components/transcript/speakers/words'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'

/** Figures about a conversation. One voice alone has none. */
export function TalkDetails({ recording: { detail, duration } }: { recording: OpenRecording }) {
  const { t } = useT(speakerFigureWords)
  const { showMoment } = useReaderPage()
  const voices = useSpeakerVoices(layOutTranscript(detail).paragraphs, detail.speakers)
  if (!voices || voices.size < 2) return null
  return (
    <Disclosure title={t('txDiarTitle')} className="flex flex-col gap-6 text-small text-tx2">
      <DiarizationMetrics figures={measureTalk(detail.segments, duration)} voices={voices} />
      <SpeakerTimeline segments={detail.segments} duration={duration} voices={voices} onSeek={showMoment} />
    </Disclosure>
  )
}
