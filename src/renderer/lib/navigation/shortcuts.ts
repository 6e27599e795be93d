import { PLACES } from './places'

/** The keys that work everywhere, each with Control or Command held. */
export const SHORTCUTS = {
  /** Where 1 to 8 lead. */
  navigation: [
    PLACES.home,
    PLACES.all,
    PLACES.record,
    PLACES.upload,
    PLACES.ask,
    PLACES.calendar,
    PLACES.people,
    PLACES.settings,
  ],
  newMenu: 'N',
  upload: 'U',
  search: 'K',
  find: 'F',
  back: '[',
  forward: ']',
  /** Handled by the application's menu, not by the page. */
  quit: 'Q',
} as const
