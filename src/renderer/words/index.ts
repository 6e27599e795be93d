import { DEFAULT_MAIN_STRINGS } from '@shared/main-strings'
import { common } from './common'
import { desktop } from './desktop'
import { errors } from './errors'
import { login } from './login'

/** The English words, by namespace. English is the source of every other catalogue. */
export const english = {
  common,
  desktop,
  errors,
  login,
  mainProcess: DEFAULT_MAIN_STRINGS,
}
