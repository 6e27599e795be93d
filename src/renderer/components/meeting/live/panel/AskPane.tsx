import { IconButton } from '@renderer/components/ui/IconButton'
import { logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { setDesktopSetting, useDesktopSetting } from '@renderer/lib/settings'
import { AArrowDown, AArrowUp } from 'lucide-react'
import { type ComponentProps, type CSSProperties, useEffect, useRef } from 'react'
import { liveWords } from '../words'

const LINE_HEIGHT = 1.625

/** Gives its reading text the chosen size. Each new `focusRequest` puts the cursor into its field. */
export function AskPane({ focusRequest, ...props }: ComponentProps<'div'> & { focusRequest: number }) {
  const { size } = useAskTextSize()
  const pane = useRef<HTMLDivElement>(null)
  const handledRequest = useRef(focusRequest)

  useEffect(() => {
    if (focusRequest === handledRequest.current) return
    handledRequest.current = focusRequest
    pane.current?.querySelector<HTMLElement>('textarea, input')?.focus()
  }, [focusRequest])

  const textSize = { '--qv-text-read': `${size}px`, '--qv-lead-read': `${size * LINE_HEIGHT}px` } as CSSProperties
  return <div ref={pane} style={textSize} {...props} />
}

export function AskTextSizeButtons() {
  const { t } = useT(liveWords)
  const { canShrink, canGrow, shrink, grow } = useAskTextSize()
  return (
    <>
      <IconButton size="sm" label={t('liveAskTextSmaller')} disabled={!canShrink} onClick={shrink}>
        <AArrowDown />
      </IconButton>
      <IconButton size="sm" label={t('liveAskTextLarger')} disabled={!canGrow} onClick={grow}>
        <AArrowUp />
      </IconButton>
    </>
  )
}

/** In pixels. */
const ASK_TEXT_SIZES = [13, 14, 16, 18, 20, 24]
const ASK_TEXT_SIZE_DEFAULT = 16

function askTextSizeSettingKey(userId: string) {
  return `ask_text_size:${userId}` as const
}

function useAskTextSize() {
  const key = askTextSizeSettingKey(getCurrentUserId() ?? 'signed-out')
  const stored = Number(useDesktopSetting(key))
  const size = ASK_TEXT_SIZES.includes(stored) ? stored : ASK_TEXT_SIZE_DEFAULT
  const smaller = ASK_TEXT_SIZES.findLast((other) => other < size)
  const larger = ASK_TEXT_SIZES.find((other) => other > size)

  function stepTo(next: number | undefined): void {
    if (next) setDesktopSetting(key, `${next}`).catch(logFailure('[Meeting] could not save the text size:'))
  }

  return {
    size,
    canShrink: smaller !== undefined,
    canGrow: larger !== undefined,
    shrink: () => stepTo(smaller),
    grow: () => stepTo(larger),
  }
}
