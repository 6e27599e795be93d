/*
 * Holds the English wording for the title bar's buttons, the window placements and the dev profile
 * badge, each under a key that components such as `TitleBar` pass to the `t` they get from
 * `useT(titleBarWords)`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const titleBarWords = defineWords('desktop', {
  titleBarPin: 'Keep on top',
  titleBarUnpin: 'Stop keeping on top',
  titleBarMinimize: 'Minimise',
  titleBarMaximize: 'Maximise',
  titleBarRestore: 'Restore',
  titleBarClose: 'Close the window',
  titleBarSnap: 'Place the window',
  titleBarSnapLeftHalf: 'Left half',
  titleBarSnapRightHalf: 'Right half',
  titleBarSnapLeftThird: 'Left third',
  titleBarSnapRightThird: 'Right third',
  titleBarSnapFullScreen: 'Full screen',
  titleBarDevProfile: 'Dev profile',
  titleBarDevProfileHint:
    'Running against the isolated dev userData profile (Quorvel-dev). The installed production app and its data are untouched.',
})
