import type { Store } from '@cloud/store/store'
import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'
import type { Tokens } from './tokens'

/** What every request can reach. */
export interface ServiceEnv {
  Bindings: HttpBindings
  Variables: { store: Store; tokens: Tokens }
}

export const openRouter = () => new Hono<ServiceEnv>()
