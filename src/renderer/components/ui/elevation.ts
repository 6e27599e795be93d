/** 1: every list and card. 2: a card that leads a column. 3: the one hero of a screen. */
export type ElevationTier = 1 | 2 | 3

/** Fill, edge and shadow of a tier. */
export const ELEVATION: Record<ElevationTier, string> = {
  1: 'surface-1 shadow-tier1',
  2: 'surface-2 shadow-tier2',
  3: 'surface-3 shadow-tier3',
}

/** The shadow alone, for a surface with a fill of its own. */
export const ELEVATION_SHADOW: Record<ElevationTier, string> = {
  1: 'shadow-elev1',
  2: 'shadow-elev2',
  3: 'shadow-elev3',
}

export const GLASS = 'surface-glass'
