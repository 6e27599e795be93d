/** What the service reports, beside its addresses, when it found its store damaged and rebuilt it. */
export interface StoreRepair {
  /** False when rows were, or may have been, lost. */
  isComplete: boolean
}
