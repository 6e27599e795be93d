/*
 * Gives the texts of the copy button and of its menu of formats.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const markdownWords = defineWords('desktop', {
  copyButtonTooltip: 'Copy',
  copyButtonCopied: 'Copied',
  copyOptions: 'Copy options',
  copyFormatted: 'Copy with formatting',
  copyAsMarkdown: 'Copy as Markdown',
})
