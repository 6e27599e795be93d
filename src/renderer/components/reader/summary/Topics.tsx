import { cn } from '@renderer/components/ui/cn'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { Sparkle } from 'lucide-react'

export interface Topic {
  label: string
  importance?: string
  mentions?: number | null
  tooltip?: string
}

/** Written out, so that Tailwind finds them. */
const TINTS = [
  'bg-voice-1/10',
  'bg-voice-2/10',
  'bg-voice-3/10',
  'bg-voice-4/10',
  'bg-voice-5/10',
  'bg-voice-6/10',
  'bg-voice-7/10',
  'bg-voice-8/10',
]

export function Topics({ topics }: { topics: readonly Topic[] }) {
  return (
    <ul className="flex flex-wrap gap-2">
      {topics.map((topic, index) => (
        <li key={topic.label}>
          <TopicBadge topic={topic} tint={TINTS[index % TINTS.length]} />
        </li>
      ))}
    </ul>
  )
}

function TopicBadge({ topic: { label, importance, mentions, tooltip }, tint }: { topic: Topic; tint?: string }) {
  const isHigh = importance === 'High'
  const badge = (
    <span
      // A tooltip must be within reach of the keyboard.
      tabIndex={tooltip ? 0 : undefined}
      className={cn(
        'wrap-anywhere inline-flex min-h-7 items-center gap-1.5 rounded-round px-3 py-0.5 text-small',
        tint,
        isHigh && 'inset-ring inset-ring-line2 font-label',
      )}
    >
      {isHigh && <Sparkle aria-hidden className="size-3 shrink-0 text-ai" />}
      <bdi>{label}</bdi>
      {Boolean(mentions) && <span className="text-tx3 tabular-nums">{mentions}</span>}
    </span>
  )
  if (!tooltip) return badge
  return (
    <Tooltip>
      <TooltipTrigger asChild>{badge}</TooltipTrigger>
      <TooltipContent>{tooltip}</TooltipContent>
    </Tooltip>
  )
}
