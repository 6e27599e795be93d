import { COLLECTION_COLORS, type CollectionColor, defaultCollectionColor } from '@shared/cloud/collections'

export const SWATCH_CLASS = {
  blue: 'bg-c-blue',
  amber: 'bg-c-amber',
  rose: 'bg-c-rose',
  lime: 'bg-c-lime',
  emerald: 'bg-c-emerald',
  slate: 'bg-c-slate',
}

export type CollectionSwatch = keyof typeof SWATCH_CLASS

/** Behind text. */
export const TINT_CLASS: Record<CollectionSwatch, string> = {
  blue: 'bg-ct-blue',
  amber: 'bg-ct-amber',
  rose: 'bg-ct-rose',
  lime: 'bg-ct-lime',
  emerald: 'bg-ct-emerald',
  slate: 'bg-ct-slate',
}

export const SWATCHES = Object.keys(SWATCH_CLASS) as CollectionSwatch[]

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

/** What is sent for a swatch that the person has picked. */
export const SWATCH_KEY: Record<CollectionSwatch, CollectionColor> = {
  blue: 'sky',
  amber: 'amber',
  rose: 'rose',
  lime: 'lime',
  emerald: 'emerald',
  slate: 'orange',
}

/** The name of each swatch, in `collectionColorWords`. */
export const COLOR_KEY = {
  blue: 'collectionColorBlue',
  amber: 'collectionColorAmber',
  rose: 'collectionColorRose',
  lime: 'collectionColorLime',
  emerald: 'collectionColorEmerald',
  slate: 'collectionColorSlate',
} as const satisfies Record<CollectionSwatch, string>

export interface ColoredCollection {
  id: string
  color?: string | null
}

/** A collection without a colour of its own always gets the same one. */
export function collectionColor({ id, color }: ColoredCollection): CollectionColor {
  return COLLECTION_COLORS.find((known) => known === color) ?? defaultCollectionColor(id)
}

export function collectionSwatch(collection: ColoredCollection): CollectionSwatch {
  return SWATCH_OF[collectionColor(collection)]
}
