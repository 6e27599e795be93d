/** A recording in a few lines, for pasting into an e-mail. */
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { TranscriptContentForExport } from '@shared/export/content'
import { formatRecapDate, formatRecapDuration } from '@shared/export/facts'
import { extractActionItems, extractNoteLines, extractTakeaways, type NoteLine } from '@shared/export/recap-lines'
import { stripMarkdown } from '@shared/export/text-files'
import { escapeHtml } from '@shared/text/escape-html'
import { printableLine } from '@shared/text/printable'
import type { Seconds } from '@shared/time/durations'
import { exportWords } from './words'

export interface EmailRecap {
  html: string
  text: string
}

interface EmailRecapInput {
  title: string
  date?: string | Date | null
  durationSeconds?: Seconds | null
  recap?: string | null
  intro?: string | null
  decisions?: string[]
  summaryMarkdown?: string | null
  actionItemsMarkdown?: string | null
  notesMarkdown?: string | null
  link?: string | null
  locale: string
  labels: Record<'keyTakeaways' | 'actionItems' | 'notes' | 'decisions' | 'link' | 'footer' | 'untitled', string>
}

/** Mail programs read no style sheets. */
const FONT = "font-family:Calibri,'Segoe UI',Helvetica,Arial,sans-serif;"
const STYLES = {
  wrapper: 'font-size:14px;line-height:1.5;color:#1f2937',
  title: 'font-weight:bold;font-size:20px;line-height:1.3;color:#111827;margin:0 0 4px',
  facts: 'font-size:13px;color:#6b7280;margin:0 0 16px',
  recap: 'font-size:15px;line-height:1.5;color:#111827;margin:0 0 16px',
  intro: 'font-size:14px;line-height:1.5;color:#1f2937;margin:0 0 12px',
  heading: 'font-weight:bold;font-size:15px;color:#111827;margin:0 0 6px',
  list: 'list-style-type:disc;padding:0 22px;margin:0 0 16px',
  item: 'display:list-item;font-size:14px;line-height:1.5;color:#1f2937;margin:0 0 4px',
  line: 'font-size:14px;line-height:1.5;color:#1f2937;margin:0 0 4px',
  linkLine: 'font-size:14px;margin:16px 0 0',
  footer: 'font-size:12px;color:#9ca3af;margin:16px 0 0',
}

function buildEmailRecap(input: EmailRecapInput): EmailRecap {
  const { labels, locale, link, recap, intro } = input
  const title = printableLine(input.title) || labels.untitled
  const facts = [formatRecapDate(input.date, locale), formatRecapDuration(input.durationSeconds, locale)]
  const listed = (texts: string[]) => texts.map((text): NoteLine => ({ text, heading: false, bullet: true }))
  const parts: { heading: string; lines: NoteLine[] }[] = [
    { heading: labels.keyTakeaways, lines: listed(extractTakeaways(input.summaryMarkdown)) },
    { heading: labels.decisions, lines: listed(input.decisions ?? []) },
    { heading: labels.actionItems, lines: listed(extractActionItems(input.actionItemsMarkdown)) },
    { heading: labels.notes, lines: extractNoteLines(input.notesMarkdown) },
  ].filter(({ lines }) => lines.length > 0)

  const factsLine = facts.filter(Boolean).join(' · ')
  const html = [
    element('h1', 'title', escapeHtml(title)),
    factsLine && element('p', 'facts', escapeHtml(factsLine)),
    recap?.trim() && element('p', 'recap', inlineHtml(recap)),
    intro?.trim() && element('p', 'intro', inlineHtml(intro)),
    ...parts.flatMap(({ heading, lines }) => [element('h2', 'heading', escapeHtml(heading)), linesToHtml(lines)]),
    link && element('p', 'linkLine', linkTo(link, labels.link)),
    element('p', 'footer', escapeHtml(labels.footer)),
  ]
  const text = [
    [title, factsLine].filter(Boolean).join('\n'),
    recap && plain(recap),
    intro && plain(intro),
    ...parts.map(({ heading, lines }) => [`${heading}:`, ...lines.map(lineToText)].join('\n')),
    link && `${labels.link}: ${link}`,
    labels.footer,
  ]
  return {
    html: element('div', 'wrapper', html.filter(Boolean).join('')),
    text: text.filter(Boolean).join('\n\n'),
  }
}

export function buildDesktopEmailRecap(content: TranscriptContentForExport): EmailRecap {
  const { t, locale } = getT(exportWords)
  return buildEmailRecap({
    ...content,
    durationSeconds: content.duration,
    summaryMarkdown: content.summary,
    actionItemsMarkdown: content.actions,
    notesMarkdown: content.notes,
    locale,
    labels: {
      keyTakeaways: t('exportEmailKeyTakeaways'),
      actionItems: t('exportEmailActionItems'),
      notes: t('exportEmailNotes'),
      decisions: t('v2ReaderDecisions'),
      link: t('exportEmailOpenRecording'),
      footer: t('exportEmailFooter'),
      untitled: t('txExportDefaultTitle'),
    },
  })
}

/** Tells the person how it went, and returns whether the recap was copied. */
export async function copyRecapForEmail(
  content: TranscriptContentForExport | Promise<TranscriptContentForExport>,
): Promise<boolean> {
  const { t } = getT(exportWords)
  try {
    await writeEmailRecapToClipboard(Promise.resolve(content).then(buildDesktopEmailRecap))
    notify('success', t('exportEmailCopied'), { body: t('exportEmailCopiedBody') })
    return true
  } catch (error) {
    console.error('[export] copy for email failed:', error)
    notify('error', t('exportEmailCopyFailed'))
    return false
  }
}

/**
 * The write begins at once, while the click that asked for it still counts, and waits for the recap by itself. Returns
 * which kind of text could be written.
 */
export async function writeEmailRecapToClipboard(recap: EmailRecap | Promise<EmailRecap>): Promise<'rich' | 'plain'> {
  if (!navigator.clipboard) throw new Error('Clipboard is not available')
  const made = Promise.resolve(recap)
  const blob = (kind: keyof EmailRecap, type: string) => made.then((all) => new Blob([all[kind]], { type }))
  try {
    const contents = { 'text/html': blob('html', 'text/html'), 'text/plain': blob('text', 'text/plain') }
    // The browser may give up on the write before it has read these.
    for (const content of Object.values(contents)) content.catch(() => {})
    await navigator.clipboard.write([new ClipboardItem(contents)])
    await made
    return 'rich'
  } catch {
    await navigator.clipboard.writeText((await made).text)
    return 'plain'
  }
}

/** One line of Markdown. No picture is loaded and no link kept. */
export function inlineHtml(markdown: string): string {
  const words = markdown
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
  return escapeHtml(words)
    .replace(/(\*\*|__)(.+?)\1/g, '<strong>$2</strong>')
    .replace(/(?<!\*)\*(?!\s)([^*]+)\*/g, '<em>$1</em>')
}

function linesToHtml(lines: NoteLine[]): string {
  let html = ''
  for (const [index, { text, heading, bullet }] of lines.entries()) {
    if (bullet && !lines[index - 1]?.bullet) html += `<ul dir="auto" style="${FONT}${STYLES.list}">`
    html += heading
      ? element('h3', 'heading', inlineHtml(text))
      : element(bullet ? 'li' : 'p', bullet ? 'item' : 'line', inlineHtml(text))
    if (bullet && !lines[index + 1]?.bullet) html += '</ul>'
  }
  return html
}

function lineToText({ text, bullet }: NoteLine): string {
  return bullet ? `- ${plain(text)}` : plain(text)
}

function plain(markdown: string): string {
  return printableLine(stripMarkdown(markdown))
}

function element(tag: string, style: keyof typeof STYLES, html: string): string {
  return `<${tag} dir="auto" style="${FONT}${STYLES[style]}">${html}</${tag}>`
}

function linkTo(address: string, label: string): string {
  return `<a href="${escapeHtml(address)}" style="color:#ea580c;text-decoration:underline">${escapeHtml(label)}</a>`
}
