import type { ServiceEnv } from '@cloud/http/router'
import { Hono } from 'hono'
import type { User } from './users'

/** Behind `requireUser`. The user comes from the token and from nowhere else. */
export interface UserEnv extends ServiceEnv {
  Variables: ServiceEnv['Variables'] & { user: User; authSessionId: string }
}

export const userRouter = () => new Hono<UserEnv>()
