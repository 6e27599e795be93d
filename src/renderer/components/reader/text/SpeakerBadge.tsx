import type { SpeakerVoice } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import { textWords } from './words'

/** Who speaks. With `onRename` a click names this voice in the whole recording. */
export function SpeakerBadge({ voice: { name, colour }, onRename }: { voice: SpeakerVoice; onRename?: () => void }) {
  const { t } = useT(textWords)
  const classes = 'inline-block font-strong'
  if (!onRename) {
    return (
      <bdi className={classes} style={{ color: colour }}>
        {name}
      </bdi>
    )
  }
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button
          type="button"
          dir="auto"
          data-speaker-badge
          onClick={onRename}
          className={`${classes} rounded-mark underline-offset-3 hover:underline`}
          style={{ color: colour }}
        >
          {name}
        </button>
      </TooltipTrigger>
      <TooltipContent>{t('readerRenameSpeaker', { name })}</TooltipContent>
    </Tooltip>
  )
}
