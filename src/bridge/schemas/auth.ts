/*
 * Checks an access token, which may be null; an unusable expiry becomes null.
 */
import * as z from 'zod'

export const accessToken = z.object({ token: z.string().nullable(), expiresAt: z.number().nullable().catch(null) })
