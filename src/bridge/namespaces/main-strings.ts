import type * as z from 'zod'
import { oneWay } from '../operations'
import type * as schemas from '../schemas/main-strings'

export type PublishedWords = z.infer<typeof schemas.published>

export const mainStrings = {
  publish: oneWay<(words: PublishedWords) => void>('main-strings:publish'),
}
