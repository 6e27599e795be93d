interface Sized {
  tokens: number
}

/** Units never fill a part exactly, so an even share needs some slack. */
const EVEN_SLACK = 1.04

/** Groups units, in order, into parts of at most `limit` tokens and of about the same size. */
export function planParts<Unit extends Sized>(units: Unit[], limit: number): Unit[][] {
  const greedy = pack(units, limit)
  if (greedy.length <= 1) return greedy
  const even = pack(units, Math.min(limit, Math.ceil((totalCost(units) / greedy.length) * EVEN_SLACK)))
  return even.length === greedy.length ? even : greedy
}

/** Each unit costs one more token for its line break. */
export function totalCost(units: Sized[]): number {
  return units.reduce((sum, unit) => sum + unit.tokens + 1, 0)
}

function pack<Unit extends Sized>(units: Unit[], limit: number): Unit[][] {
  const parts: Unit[][] = []
  let cost = 0
  for (const unit of units) {
    const part = parts.at(-1)
    if (part && cost + unit.tokens + 1 <= limit) {
      part.push(unit)
    } else {
      parts.push([unit])
      cost = 0
    }
    cost += unit.tokens + 1
  }
  return parts
}
