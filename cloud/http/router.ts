import type { User } from '@cloud/areas/account/users'
import type { Tokens } from '@cloud/areas/sign-in/tokens'
import type { Store } from '@cloud/store/store'
import type { HttpBindings } from '@hono/node-server'
import { Hono } from 'hono'

/** What every request can reach. */
export interface ServiceEnv {
  Bindings: HttpBindings
  Variables: { store: Store; tokens: Tokens }
}

/** Behind `requireUser`. The user comes from the token and from nowhere else. */
export interface UserEnv extends ServiceEnv {
  Variables: ServiceEnv['Variables'] & { user: User; authSessionId: string }
}

export const openRouter = () => new Hono<ServiceEnv>()
export const userRouter = () => new Hono<UserEnv>()
