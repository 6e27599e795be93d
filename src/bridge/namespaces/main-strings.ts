/*
 * Hands words over one way, so the caller gets no reply to wait for.
 */
import type * as z from 'zod'
import { oneWay } from '../operations'
import type * as schemas from '../schemas/main-strings'

type PublishedWords = z.infer<typeof schemas.published>

export const mainStrings = {
  publish: oneWay<(words: PublishedWords) => void>('main-strings:publish'),
}
