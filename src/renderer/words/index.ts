import { desktop } from './desktop'

/** The English words, by namespace. English is the source of every other catalogue. */
export const english = {
  desktop,
}
