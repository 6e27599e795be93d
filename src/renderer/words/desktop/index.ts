import { activityWords } from './activity'
import { frameWords } from './frame'
import { kitWords } from './kit'
import { sessionWords } from './session'
import { statusWords } from './status'

/** Words of the screens that only the desktop application has. */
export const desktop = {
  ...activityWords,
  ...frameWords,
  ...kitWords,
  ...sessionWords,
  ...statusWords,
}
