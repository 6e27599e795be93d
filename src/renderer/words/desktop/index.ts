import { activityWords } from './activity'
import { frameWords } from './frame'
import { helpWords } from './help'
import { kitWords } from './kit'
import { libraryWords } from './library'
import { noticeWords } from './notices'
import { pageWords } from './pages'
import { sessionWords } from './session'
import { statusWords } from './status'

/** Words of the screens that only the desktop application has. */
export const desktop = {
  ...activityWords,
  ...frameWords,
  ...helpWords,
  ...kitWords,
  ...libraryWords,
  ...noticeWords,
  ...pageWords,
  ...sessionWords,
  ...statusWords,
}
