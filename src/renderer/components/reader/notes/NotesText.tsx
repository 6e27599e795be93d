import { linkTimestamps } from '@renderer/components/meeting/assist/ask/timestamps'
import { useT } from '@renderer/lib/i18n'
import { leafBlocksOf, type NotesMark, type NotesNode } from '@shared/notes/document'
import { applyStoredNoteLineTimes, type StoredNoteLine } from '@shared/notes/line-times'
import { clockText } from '@shared/time/clock'
import { SECOND, type Seconds } from '@shared/time/durations'
import { createElement, type ReactNode, useMemo } from 'react'
import { readerNotesWords } from './words'

type OnPlay = (time: Seconds) => void

interface NotesTextProps {
  blocks: NotesNode[]
  lineTimes: StoredNoteLine[]
  /** When something like it was said, for a line of which nobody knows when it was typed. */
  momentOf(text: string): Seconds | null
  onPlay: OnPlay
}

interface LineTime {
  time: Seconds
  isGuess: boolean
}

const TAGS = {
  paragraph: 'p',
  blockquote: 'blockquote',
  bulletList: 'ul',
  orderedList: 'ol',
  taskList: 'ul',
  listItem: 'li',
} as const
const MARK_TAGS = { bold: 'strong', italic: 'em', strike: 's', code: 'code' } as const

/** Notes that are read, as the editor draws them. Where it is known when a line was typed, its time plays that moment. */
export function NotesText({ blocks, lineTimes, momentOf, onPlay }: NotesTextProps) {
  const times = useMemo(() => timesOf(blocks, lineTimes, momentOf), [blocks, lineTimes, momentOf])
  const draw = (node: NotesNode, index: number) => (
    <Block key={index} node={node} times={times} onPlay={onPlay} draw={draw} />
  )
  return blocks.map(draw)
}

interface BlockProps {
  node: NotesNode
  times: Map<NotesNode, LineTime>
  onPlay: OnPlay
  draw(node: NotesNode, index: number): ReactNode
}

function Block({ node, times, onPlay, draw }: BlockProps) {
  const { type, attrs, content = [] } = node
  const time = times.get(node)
  switch (type) {
    case 'image':
      return <img src={attrs?.src} alt={attrs?.alt ?? ''} />
    case 'horizontalRule':
      return <hr />
    case 'codeBlock':
      return (
        <pre>
          <code>{content.map(({ text }) => text)}</code>
        </pre>
      )
    case 'taskItem':
      return (
        <li dir="auto">
          <label>
            <input type="checkbox" checked={attrs?.checked} disabled />
          </label>
          <div>{content.map(draw)}</div>
        </li>
      )
    case 'heading':
      // The page and the tab have the first two levels.
      return createElement(`h${Math.min(6, (attrs?.level ?? 1) + 1)}`, null, ...drawInline(content, onPlay))
    case 'paragraph':
      return (
        <p>
          {time && <PlayTime {...time} onPlay={onPlay} />}
          {drawInline(content, onPlay)}
        </p>
      )
    case 'text':
    case 'hardBreak':
    case 'doc':
      return null
    default:
      return createElement(
        TAGS[type],
        {
          start: attrs?.start,
          'data-type': type === 'taskList' ? type : undefined,
          dir: type === 'listItem' || type === 'blockquote' ? 'auto' : undefined,
        },
        ...content.map(draw),
      )
  }
}

/** Stands in the margin, whatever it is inside. */
export function PlayTime({ time, isGuess = false, onPlay }: Partial<LineTime> & { time: Seconds; onPlay: OnPlay }) {
  const { t } = useT(readerNotesWords)
  const label = clockText(time)
  return (
    <button
      type="button"
      aria-label={t(isGuess ? 'readerMomentPlayAbout' : 'readerMomentPlay', { time: label })}
      className="absolute start-0 flex h-(--qv-lead-read) items-center rounded-mark pt-0.5 text-small text-tx3 tabular-nums [direction:var(--notes-direction,ltr)] hover:text-acctx hover:underline"
      onClick={() => onPlay(time)}
    >
      <bdi dir="ltr">{isGuess ? `~${label}` : label}</bdi>
    </button>
  )
}

function drawInline(nodes: NotesNode[], onPlay: OnPlay): ReactNode[] {
  return nodes.map(({ type, text = '', marks = [] }, index) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: the text is only read, and has no ids
    if (type === 'hardBreak') return <br key={index} />
    const isPlain = marks.every(({ type }) => type !== 'link' && type !== 'code')
    const words: ReactNode = isPlain ? linkTimestamps(text, onPlay) : text
    // biome-ignore lint/suspicious/noArrayIndexKey: as above
    return <span key={index}>{marks.reduceRight(wrap, words)}</span>
  })
}

function wrap(words: ReactNode, { type, attrs }: NotesMark): ReactNode {
  if (type !== 'link') return createElement(MARK_TAGS[type], null, words)
  return (
    <a href={attrs?.href} title={attrs?.href} target="_blank" rel="noopener noreferrer">
      {words}
    </a>
  )
}

function timesOf(
  blocks: NotesNode[],
  stored: StoredNoteLine[],
  momentOf: NotesTextProps['momentOf'],
): Map<NotesNode, LineTime> {
  const leaves = blocks.flatMap(leafBlocksOf).filter(({ type }) => type === 'paragraph')
  const lines = leaves.map(({ content = [] }) => ({
    text: content.map(({ type, text }) => (type === 'hardBreak' ? '\n' : text)).join(''),
    t: null,
  }))
  const timed = applyStoredNoteLineTimes(lines, stored)
  return new Map(
    leaves.flatMap((leaf, index) => {
      const { t, text } = timed[index] ?? { t: null, text: '' }
      const time = t === null ? momentOf(text) : t / SECOND
      return time === null ? [] : [[leaf, { time, isGuess: t === null }]]
    }),
  )
}
