import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { AArrowDown, AArrowUp } from 'lucide-react'
import { type ComponentProps, type CSSProperties, useEffect, useRef } from 'react'
import { liveWords } from '../words'
import { useAskTextSize } from './use-ask-text-size'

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
