/*
 * Serves the page's search over the signed-in user's transcripts, with an empty list to fall back
 * on.
 */
import { offlineFts } from '@bridge/namespaces/offline/fts'
import { searchTranscripts } from '@main/database/cache/transcript-search'
import { forUser } from '@main/database/for-user'
import { valueOr } from '@main/replies'
import { serve } from '@main/serve'
import * as z from 'zod'

const MAX_HITS = 200

/**
 * 2.1 becomes 3 and 1000 becomes 200, while 0, -1 or a text becomes undefined instead of failing
 * the call.
 */
const hitLimit = z
  .number()
  .positive()
  .transform((limit) => Math.min(Math.ceil(limit), MAX_HITS))
  .optional()
  .catch(undefined)

export function serveSearch(): void {
  serve(offlineFts, {
    searchTranscripts: { args: [z.string(), hitLimit], run: valueOr([], forUser(searchTranscripts)) },
  })
}
