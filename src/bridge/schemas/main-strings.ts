import { MAIN_STRING_KEYS } from '@shared/main-strings'
import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'
import { locale } from './common'

const MAX_STRING_LENGTH = 500

const text = z.string().trim().min(1).max(MAX_STRING_LENGTH)

export const published = z.object({
  locale,
  strings: lenientPartial(z.object(Object.fromEntries(MAIN_STRING_KEYS.map((key) => [key, text])))),
})
