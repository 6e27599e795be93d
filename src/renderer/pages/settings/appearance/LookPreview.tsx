/*
 * Draws a small picture of the application window, with a side bar and a card, in the look it is
 * given. It keeps no state and takes its colours from the styles that apply inside its own scope.
 */
import { LogoBars } from '@renderer/components/ui/LogoBars'
import type { Look } from '@renderer/lib/appearance'

/** A miniature window in its own look, whichever look the real one is in. */
export function LookPreview({ look }: { look: Look }) {
  // Built from spans alone, so it may stand inside a button or a label, where block elements are
  // not allowed.
  return (
    <span
      aria-hidden
      data-look-scope={look}
      data-look-preview={look}
      className="flex aspect-2/1 min-h-20 w-full overflow-hidden rounded-chip border bg-bg"
    >
      <span className="flex w-[34%] flex-col gap-1.5 bg-side p-[5%]">
        <span className="mb-0.5 h-2.5 rounded-[3px] bg-acc" />
        <span className="h-1 w-[70%] rounded-round bg-tx/40" />
        <span className="h-1 w-[60%] rounded-round bg-tx/40" />
      </span>
      <span className="flex flex-1 flex-col gap-2 p-[5%]">
        <span className="h-1.5 w-[60%] rounded-round bg-tx/85" />
        <span className="surface-1 flex flex-1 items-center gap-2 rounded-chip px-[8%] shadow-tier2">
          <LogoBars />
          <span className="flex flex-1 flex-col gap-1.5">
            <span className="h-1 rounded-round bg-tx/25" />
            <span className="h-1 w-[55%] rounded-round bg-ai/60" />
          </span>
        </span>
      </span>
    </span>
  )
}
