import { withoutThoughts } from '@shared/summary/answer-text'

const THOUGHT_TAG_BEGINNING = /<(t(h(i(nk?)?)?)?)?$/i

/** Passes a model's pieces on without its thoughts. What may be the beginning of one waits for the next piece. */
export function forwardAnswer(send: (piece: string) => void) {
  let written = ''
  let sentLength = 0
  const sendRestOf = (answer: string) => {
    if (answer.length <= sentLength) return
    send(answer.slice(sentLength))
    sentLength = answer.length
  }
  return {
    add(piece: string): void {
      written += piece
      sendRestOf(withoutThoughts(written).replace(THOUGHT_TAG_BEGINNING, ''))
    },
    end: () => sendRestOf(withoutThoughts(written)),
  }
}
