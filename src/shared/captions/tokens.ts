/** Caption text as the words that a line can break between. */
import { segmentWords } from '../text/unspaced'

export interface CaptionToken {
  t: string
  /** It continues the token before it, without a space. */
  glue: boolean
  /** One Chinese or Japanese character. */
  cjk: boolean
}

const CJK_CHAR = String.raw`\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}`
const TOKEN = new RegExp(`[${CJK_CHAR}]|[^\\s${CJK_CHAR}]+`, 'gu')
const IS_CJK = new RegExp(`^[${CJK_CHAR}]$`, 'u')
/** Scripts without spaces between the words. */
const UNSPACED = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

export function captionTokens(text: string): CaptionToken[] {
  const tokens: CaptionToken[] = []
  let end = 0
  for (const { 0: run, index } of text.matchAll(TOKEN)) {
    const glue = index > 0 && index === end
    end = index + run.length
    if (UNSPACED.test(run)) tokens.push(...splitUnspaced(run, glue))
    else tokens.push({ t: run, glue, cjk: IS_CJK.test(run) })
  }
  return tokens
}

/** A space stands before every token that is not glued. */
export function joinCaptionTokens(tokens: readonly CaptionToken[]): string {
  return tokens.map(({ t, glue }, index) => (glue || index === 0 ? t : ` ${t}`)).join('')
}

export function countCaptionTokens(text: string): number {
  return captionTokens(text).length
}

function splitUnspaced(run: string, glue: boolean): CaptionToken[] {
  return Array.from(segmentWords(run), ({ segment }, index) => ({ t: segment, glue: glue || index > 0, cjk: false }))
}
