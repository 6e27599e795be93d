/** Cuts a transcript into parts that a model can rewrite in one go. */

const TIDY_CHUNK_TARGET_TOKENS = 2500

export interface TidyChunk {
  text: string
  /** What goes before this part's result when the results are joined. */
  joinBefore: '' | ' ' | '\n\n'
}

const BLANK_LINES = /\n\s*\n/

/** A quarter token for an ASCII character and one for any other: coarse, but never too low. */
export function estimateTidyTokens(text: string): number {
  return Math.ceil(countQuarterTokens(text) / 4)
}

/** Whole turns, which stand on lines of their own, as many in a part as fit. A turn that is too long is cut. */
export function chunkTranscriptByTurns(text: string, targetTokens = TIDY_CHUNK_TARGET_TOKENS): TidyChunk[] {
  const chunks: TidyChunk[] = []
  let open: string[] = []
  let openTokens = 0
  const push = (part: string, joinBefore: TidyChunk['joinBefore']) =>
    chunks.push({ text: part, joinBefore: chunks.length === 0 ? '' : joinBefore })
  const close = () => {
    if (open.length > 0) push(open.join('\n\n'), '\n\n')
    open = []
    openTokens = 0
  }

  for (const turn of splitTurns(text)) {
    const tokens = estimateTidyTokens(turn)
    if (openTokens + tokens > targetTokens) close()
    if (tokens > targetTokens) {
      for (const { text: piece, isSpaced, isFirst } of cutTurn(turn, targetTokens)) {
        push(piece, isFirst ? '\n\n' : isSpaced ? ' ' : '')
      }
    } else {
      open.push(turn)
      openTokens += tokens
    }
  }
  close()
  return chunks
}

export function splitTurns(text: string): string[] {
  const normal = text.replaceAll('\r\n', '\n').trim()
  return normal
    .split(BLANK_LINES.test(normal) ? BLANK_LINES : '\n')
    .map((turn) => turn.trim())
    .filter(Boolean)
}

/** At white space; inside a word only where the word alone is too long, as a whole turn is in Chinese. */
function cutTurn(turn: string, targetTokens: number) {
  const pieces: { text: string; isSpaced: boolean; isFirst: boolean }[] = []
  let quarters = 0
  for (const [index, word] of turn.split(/\s+/).filter(Boolean).entries()) {
    for (const [part, text] of cutWord(word, targetTokens).entries()) {
      const isSpaced = part === 0 && index > 0
      const added = countQuarterTokens(text) + Number(isSpaced)
      const last = pieces.at(-1)
      if (last && quarters + added <= 4 * targetTokens) {
        last.text += isSpaced ? ` ${text}` : text
        quarters += added
      } else {
        pieces.push({ text, isSpaced, isFirst: !last })
        quarters = added
      }
    }
  }
  return pieces
}

function cutWord(word: string, targetTokens: number): string[] {
  if (estimateTidyTokens(word) <= targetTokens) return [word]
  const sentences = word.split(/(?<=[。！？；])/)
  return sentences.flatMap((sentence) => sentence.match(new RegExp(`.{1,${targetTokens}}`, 'gsu')) ?? [])
}

function countQuarterTokens(text: string): number {
  let quarters = 0
  for (let at = 0; at < text.length; at++) quarters += text.charCodeAt(at) < 128 ? 1 : 4
  return quarters
}
