/*
 * Defines the label that offers a search for `{query}` inside transcripts.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const searchInsideWords = defineWords('desktop', {
  v2SearchInside: 'Search inside transcripts for “{query}”',
})
