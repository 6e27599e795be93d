import { joinSentences } from '@shared/text/sentences'
import { Fragment, type ReactNode } from 'react'

const SLOT = /\uE000(\w+)\uE001/

/** Marks the place of an element in a sentence: `withNodes(t('agree', { terms: slot('terms') }), { terms: <a … /> })`. */
export function slot(name: string): string {
  return `\uE000${name}\uE001`
}

export function withNodes(sentence: string, nodes: Record<string, ReactNode>): ReactNode {
  return sentence.split(SLOT).map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a sentence have nothing but their order
    <Fragment key={index}>{index % 2 === 1 ? nodes[piece] : piece}</Fragment>
  ))
}

/** A sentence and what stands after it, such as a link. Chinese and Japanese have no blank between them. */
export function withElementAfter(sentence: string, element: ReactNode): ReactNode {
  return withNodes(joinSentences(sentence, slot('element')), { element })
}
