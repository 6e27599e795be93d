import { activityWords } from './activity'
import { frameWords } from './frame'
import { helpWords } from './help'
import { kitWords } from './kit'
import { pageWords } from './pages'
import { sessionWords } from './session'
import { statusWords } from './status'

/** Words of the screens that only the desktop application has. */
export const desktop = {
  ...activityWords,
  ...frameWords,
  ...helpWords,
  ...kitWords,
  ...pageWords,
  ...sessionWords,
  ...statusWords,
}
