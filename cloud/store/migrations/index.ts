import { accounts } from './0010-accounts'
import { preferences } from './0020-preferences'
import { recordings } from './0030-recordings'
import { collections } from './0040-collections'
import { prompts } from './0050-prompts'
import { notices } from './0060-notices'
import { feedback } from './0070-feedback'

/** The history of the schema, oldest first. An entry never changes after a release. */
export const MIGRATIONS = [
  { version: 10, sql: accounts },
  { version: 20, sql: preferences },
  { version: 30, sql: recordings },
  { version: 40, sql: collections },
  { version: 50, sql: prompts },
  { version: 60, sql: notices },
  { version: 70, sql: feedback },
]
