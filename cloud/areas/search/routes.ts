/*
 * Answers a search over the user's library, turning the query string into checked options and
 * leaving the search itself to `searchLibrary`.
 */
import { userRouter } from '@cloud/areas/account/user-router'
import { readCount, readQuery, text } from '@cloud/http/input'
import { SEARCH_MAX_LENGTH, type SearchReply } from '@shared/cloud/search'
import * as z from 'zod'
import { searchLibrary } from './search'

const MOST_RESULTS = 50
const USUAL_RESULTS = 10

export const searchRoutes = userRouter().get('/search', (c) => {
  const query = readQuery(c, 'q', text(SEARCH_MAX_LENGTH).default(''))
  const include = readQuery(c, 'include', z.enum(['moments']).optional())
  // Without a limit 10 results are asked for; `limit=200` is lowered to 50 without an error.
  const limit = Math.min(readCount(c, 'limit') ?? USUAL_RESULTS, MOST_RESULTS)
  return c.json<SearchReply>(
    searchLibrary(c.var.store, c.var.user.id, query, { limit, withMoments: include === 'moments' }),
  )
})
