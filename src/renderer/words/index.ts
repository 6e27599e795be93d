import { DEFAULT_MAIN_STRINGS } from '@shared/main-strings'
import { common } from './common'
import { desktop } from './desktop'
import { errors } from './errors'
import { kitPage } from './kit-page'
import { login } from './login'
import { settings } from './settings'
import { upload } from './upload'

/** The English words, by namespace. English is the source of every other catalogue. */
export const english = {
  common,
  desktop,
  errors,
  login,
  kitPage,
  mainProcess: DEFAULT_MAIN_STRINGS,
  settings,
  upload,
}
