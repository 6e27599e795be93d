import { MAIN_STRING_KEYS } from '@shared/main-strings'
import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'

const MAX_STRING_LENGTH = 500
const LOCALE = /^[a-z]{2,3}(-[a-z\d]{2,8})*$/i

const text = z.string().trim().min(1).max(MAX_STRING_LENGTH)

export const published = z.object({
  locale: z.string().regex(LOCALE).catch('en'),
  strings: lenientPartial(z.object(Object.fromEntries(MAIN_STRING_KEYS.map((key) => [key, text])))),
})
