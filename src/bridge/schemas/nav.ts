import * as z from 'zod'

export const historyState = z.object({ canGoBack: z.boolean(), canGoForward: z.boolean() })
