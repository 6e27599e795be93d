import type { Direction } from '../messages/locale'

const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u

/** Decided by the first letter. Null for a text without any, which runs like what stands round it. */
export function directionOfText(text: string): Direction | null {
  const letter = /\p{L}/u.exec(text)?.[0]
  return letter ? (RIGHT_TO_LEFT.test(letter) ? 'rtl' : 'ltr') : null
}
