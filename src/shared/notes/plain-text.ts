import { stripAiMarkers } from './ai-markers'

/** In this order: double marks must go before single ones. */
const MARKUP: [pattern: RegExp, replacement: string][] = [
  [/^#{1,6}[ \t]+/gm, ''],
  [/\*\*(.+?)\*\*/g, '$1'],
  [/\*(.+?)\*/g, '$1'],
  [/__(.+?)__/g, '$1'],
  [/_(.+?)_/g, '$1'],
  [/~~(.+?)~~/g, '$1'],
  [/^> /gm, ''],
  [/^[-*+][ \t]+/gm, ''],
  [/^\d+\. /gm, ''],
  [/\[([^\]]+)\]\([^)]*\)/g, '$1'],
  [/`{1,3}([^`]+)`{1,3}/g, '$1'],
  [/^-{3,}$/gm, ''],
]

/** Notes as plain text. */
export function stripMarkdown(markdown: string): string {
  return MARKUP.reduce((text, [pattern, words]) => text.replace(pattern, words), stripAiMarkers(markdown)).trim()
}
