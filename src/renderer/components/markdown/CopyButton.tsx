/*
 * Copies a text to the clipboard and says "Copied" for a moment afterwards. Plain content goes
 * straight to the browser's clipboard; with markdown set, the work goes to the Markdown copier,
 * and a menu beside the button offers the other format. Button and menu share one copy function,
 * so a choice in the menu also makes the button say "Copied".
 */
import { Button, type ButtonProps } from '@renderer/components/ui/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useRecentPress } from '@renderer/components/ui/use-recent-press'
import { useT } from '@renderer/lib/i18n'
import type { CopyFormat } from '@renderer/lib/markdown/copy'
import { Check, Copy } from 'lucide-react'
import { useState } from 'react'
import { CopyFormatMenu } from './CopyFormatMenu'
import { markdownWords } from './words'

interface CopyButtonProps extends Pick<ButtonProps, 'size' | 'variant' | 'className'> {
  /** A function is asked when the button is pressed. */
  content: string | (() => string) | null | undefined
  tooltip?: string
  /** Copies it formatted, and offers the source in a menu. */
  markdown?: boolean
}

export function CopyButton({
  content,
  tooltip,
  markdown = false,
  size = 'icon-sm',
  variant = 'ghost',
  className,
}: CopyButtonProps) {
  const { t } = useT(markdownWords)
  const [isPointedAt, setPointedAt] = useState(false)
  const [isCopied, markCopied] = useRecentPress()
  // Stands after the hooks, since React needs the same hooks on each render and the content may be
  // filled later. A function passes even if it would return an empty text.
  if (!content) return null

  const copy = async (format: CopyFormat) => {
    const text = typeof content === 'function' ? content() : content
    try {
      // The copier is loaded on the first Markdown copy. The import is inside the try, so a failed
      // load is logged like a refused clipboard.
      if (markdown) await (await import('@renderer/lib/markdown/copy')).copyMarkdownAs(text, format)
      else await navigator.clipboard.writeText(text)
      // Reached only once the write has succeeded; after a failure the label stays as it was.
      markCopied()
    } catch (error) {
      console.error('[CopyButton] Failed to copy:', error)
    }
  }

  // Serves as tooltip and as accessible name. "Copied" wins over the caller's own tooltip.
  const label = isCopied ? t('copyButtonCopied') : (tooltip ?? t('copyButtonTooltip'))
  return (
    <span className="inline-flex items-center">
      <Tooltip open={isPointedAt || isCopied} onOpenChange={setPointedAt}>
        <TooltipTrigger asChild>
          <Button
            aria-label={label}
            size={size}
            variant={variant}
            className={className}
            onClick={() => copy('formatted')}
          >
            {isCopied ? <Check className="size-3.5 text-ok" /> : <Copy className="size-3.5" />}
          </Button>
        </TooltipTrigger>
        <TooltipContent sideOffset={6} hideArrow>
          {label}
        </TooltipContent>
      </Tooltip>
      {markdown && <CopyFormatMenu onCopy={copy} />}
    </span>
  )
}
