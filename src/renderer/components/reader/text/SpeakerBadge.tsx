/*
 * Shows a speaker's name in the colour of their voice, as plain text or, given `onClick`, as a
 * button with a tooltip. The plain form drops `hint` and the other button props. In the button
 * form those props are spread last, so a caller's `className` or `style` replaces the one set
 * here.
 */
import type { SpeakerVoice } from '@renderer/components/transcript/speakers/use-speaker-voices'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import type { ComponentProps } from 'react'
import { textWords } from './words'

interface SpeakerBadgeProps extends ComponentProps<'button'> {
  voice: SpeakerVoice
  /** What a click does. Without it: it names this voice in the whole recording. */
  hint?: string
}

/** Who speaks. With `onClick` it is a button. */
export function SpeakerBadge({ voice: { name, colour }, hint, onClick, ...props }: SpeakerBadgeProps) {
  const { t } = useT(textWords)
  const classes = 'inline-block font-strong'
  // `useT` has to run before this return, or the order of hooks would change when `onClick` comes
  // or goes.
  if (!onClick) {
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
          onClick={onClick}
          className={`${classes} rounded-mark underline-offset-3 hover:underline`}
          style={{ color: colour }}
          {...props}
        >
          {name}
        </button>
      </TooltipTrigger>
      <TooltipContent>{hint ?? t('readerRenameSpeaker', { name })}</TooltipContent>
    </Tooltip>
  )
}
