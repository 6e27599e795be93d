import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const pageWords = defineWords('desktop', {
  pageFailedTitle: 'This page could not be shown',
  pageFailedBody: 'Your recordings are safe, and the rest of Quorvel still works.',
  pageFailedRetry: 'Try again',
  windowFailedTitle: 'This window could not be shown',
  windowFailedBody: 'Your recordings are safe. Load it again to go on.',
  windowFailedReload: 'Load it again',
  panelFailed: 'This could not be opened. The window has to be loaded again first.',
  goHome: 'Go to Home',
  goToRecordings: 'See all recordings',
})

export const shortcutWords = defineWords('desktop', {
  ...placeWords.messages,

  helpShortcuts: 'Keyboard shortcuts',
  helpShortcutNew: 'Start something new',
  helpShortcutSearch: 'Search',
  helpShortcutBack: 'Back',
  helpShortcutForward: 'Forward',
  helpShortcutRecordAnywhere: 'Start or stop a meeting from any application',
  shortcutUpload: 'Upload a file',
  shortcutFind: 'Find on this page',
  shortcutQuit: 'Quit',
  shortcutPlaces: 'Go to',
})
