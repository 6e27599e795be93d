import { DiarizationMetrics } from '@renderer/components/transcript/speakers/DiarizationMetrics'
import { SpeakerTimeline } from '@renderer/components/transcript/speakers/SpeakerTimeline'
import { measureTalk } from '@renderer/components/transcript/speakers/talk-figures'
import { useSpeakerVoices } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { speakerFigureWords } from '@renderer/components/transcript/speakers/words'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '@renderer/components/ui/Collapsible'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useReaderPage } from '@renderer/lib/reader/page'
import { layOutTranscript } from '@renderer/lib/reader/transcript-lines'
import { ChevronRight } from 'lucide-react'

/** Figures about a conversation. One voice alone has none. */
export function TalkDetails({ recording: { detail, duration } }: { recording: OpenRecording }) {
  const { t } = useT(speakerFigureWords)
  const { showMoment } = useReaderPage()
  const voices = useSpeakerVoices(layOutTranscript(detail).paragraphs, detail.speakers)
  if (!voices || voices.size < 2) return null
  return (
    <Collapsible>
      <CollapsibleTrigger className="group flex items-center gap-2 rounded-mark text-small text-tx3 hover:text-tx">
        <ChevronRight aria-hidden className="size-3.5 transition-transform group-data-[state=open]:rotate-90" />
        {t('txDiarTitle')}
      </CollapsibleTrigger>
      <CollapsibleContent className="flex flex-col gap-6 ps-5.5 pt-3 text-small text-tx2">
        <DiarizationMetrics figures={measureTalk(detail.segments, duration)} voices={voices} />
        <SpeakerTimeline segments={detail.segments} duration={duration} voices={voices} onSeek={showMoment} />
      </CollapsibleContent>
    </Collapsible>
  )
}
