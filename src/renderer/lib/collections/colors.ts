import type { Collection, CollectionColor } from '@shared/cloud/collections'

export const SWATCH_CLASS = {
  blue: 'bg-c-blue',
  amber: 'bg-c-amber',
  rose: 'bg-c-rose',
  lime: 'bg-c-lime',
  emerald: 'bg-c-emerald',
  slate: 'bg-c-slate',
}

export type CollectionSwatch = keyof typeof SWATCH_CLASS

/** The service knows eight colours. Three of them would look like the accent or like AI, and are drawn as others. */
const SWATCH_OF: Record<CollectionColor, CollectionSwatch> = {
  orange: 'slate',
  cyan: 'blue',
  violet: 'lime',
  emerald: 'emerald',
  rose: 'rose',
  amber: 'amber',
  sky: 'blue',
  lime: 'lime',
}

export function collectionSwatch({ color }: Pick<Collection, 'color'>): CollectionSwatch {
  return SWATCH_OF[color] ?? 'slate'
}
