/*
 * Draws a small arrow button that opens a menu with two ways to copy, formatted or as Markdown
 * source. It does no copying itself: a choice is passed on as a format, and the caller does the
 * rest.
 */
import { Button } from '@renderer/components/ui/Button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@renderer/components/ui/DropdownMenu'
import { useT } from '@renderer/lib/i18n'
import type { CopyFormat } from '@renderer/lib/markdown/copy'
import { ChevronDown, Clipboard, FileCode } from 'lucide-react'
import { markdownWords } from './words'

interface CopyFormatMenuProps {
  /**
   * A returned promise is not awaited or caught here, so an async function must handle its own
   * errors, as the one from CopyButton does.
   */
  onCopy: (format: CopyFormat) => void
  align?: 'start' | 'center' | 'end'
}

export function CopyFormatMenu({ onCopy, align = 'end' }: CopyFormatMenuProps) {
  const { t } = useT(markdownWords)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon-sm" aria-label={t('copyOptions')} title={t('copyOptions')}>
          <ChevronDown className="size-3.5" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align={align}>
        <DropdownMenuItem onSelect={() => onCopy('formatted')}>
          <Clipboard />
          {t('copyFormatted')}
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={() => onCopy('markdown')}>
          <FileCode />
          {t('copyAsMarkdown')}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
