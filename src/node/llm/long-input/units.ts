import type { Seconds } from '@shared/time/durations'

/** A line of the transcript, or a piece of one. */
export interface Unit {
  text: string
  tokens: number
  start?: Seconds
}

type CountTokens = (texts: string[]) => Promise<number[]>

/** Cuts every unit that is too long for a part into pieces that fit. */
export async function cutLongUnits(units: Unit[], limit: number, countTokens: CountTokens): Promise<Unit[]> {
  const fitting: Unit[] = []
  for (const unit of units) {
    const texts = unit.tokens < limit ? [] : splitText(unit.text, Math.floor(unit.tokens / limit) + 1)
    if (texts.length < 2) {
      fitting.push(unit)
      continue
    }
    const counts = await countTokens(texts)
    const pieces = texts.map((text, index) => ({ text, tokens: counts[index] ?? 0, start: unit.start }))
    fitting.push(...(await cutLongUnits(pieces, limit, countTokens)))
  }
  return fitting
}

/** Between words; between characters for a script without spaces. */
function splitText(text: string, pieceCount: number): string[] {
  const words = text.match(/\S+\s*/g) ?? []
  const atoms = words.length > 1 ? words : [...text]
  const size = Math.ceil(atoms.length / pieceCount)
  const pieces: string[] = []
  for (let index = 0; index < atoms.length; index += size) {
    pieces.push(
      atoms
        .slice(index, index + size)
        .join('')
        .trimEnd(),
    )
  }
  return pieces
}
