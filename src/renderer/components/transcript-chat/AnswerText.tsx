import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { cn } from '@renderer/components/ui/cn'
import { INLINE_CITATION } from '@renderer/lib/ai/answers'
import { Fragment, type ReactNode, useCallback } from 'react'

/** The number of a citation, in the text and beside its moment. */
export const CITATION_CLASSES = 'shrink-0 rounded-mark bg-aibg px-1 font-label text-aitx text-note tabular-nums'

interface AnswerTextProps {
  content: string
  /** The numbers that have a moment. Others stay text. */
  cited: ReadonlySet<number>
  onCite(refNumber: number): void
  citeLabel?(refNumber: number): string
}

const LEADING_PUNCTUATION = /^\p{P}*/u

/** An answer whose "[1]" are buttons. */
export function AnswerText({ content, cited, onCite, citeLabel }: AnswerTextProps) {
  const drawText = useCallback(
    (piece: string): ReactNode => {
      const parts = piece.split(INLINE_CITATION)
      if (parts.length === 1) return piece
      return parts.map((part, index) => {
        const refNumber = Number(part)
        const isNumber = index % 2 === 1
        const text = index > 0 ? part.replace(LEADING_PUNCTUATION, '') : part
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one text never move
        if (!isNumber) return <Fragment key={index}>{text}</Fragment>
        const end = LEADING_PUNCTUATION.exec(parts[index + 1] ?? '')?.[0]
        if (!cited.has(refNumber)) return `[${part}]${end}`
        return (
          // A full stop stays in the line of its citation.
          // biome-ignore lint/suspicious/noArrayIndexKey: see above
          <span key={index} className="whitespace-nowrap">
            <button
              type="button"
              data-cite={refNumber}
              aria-label={citeLabel?.(refNumber)}
              className={cn(CITATION_CLASSES, 'ms-0.5 align-baseline hover:inset-ring hover:inset-ring-ailine')}
              onClick={() => onCite(refNumber)}
            >
              {refNumber}
            </button>
            {end}
          </span>
        )
      })
    },
    [cited, onCite, citeLabel],
  )
  return (
    <div data-ask-answer>
      <MarkdownText text={content} drawText={drawText} className="text-read" />
    </div>
  )
}
