export interface LiveWarnings {
  sound: number
  alert: number
  tips: string[]
  urgent: number
  total: number
}

/** Banners decide for themselves whether they show, so they are counted where they are drawn. */
export function readLiveWarnings(row: Element | null): LiveWarnings {
  const found = { sound: 0, alert: 0, tips: [] as string[], urgent: 0 }
  for (const child of row?.children ?? []) {
    const kind = child.getAttribute('data-warning-kind')
    const label = child.getAttribute('data-warning-label')
    const count = kind ? child.childElementCount : 1
    if (count === 0) continue
    if (child.hasAttribute('data-urgent')) found.urgent += count
    if (kind === 'sound') found.sound += count
    else if (kind === 'tip' && label) found.tips.push(label)
    else found.alert += count
  }
  return { ...found, total: found.sound + found.alert + found.tips.length }
}
