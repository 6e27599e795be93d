/*
 * Lets a signed-in user read and change their own profile, record a consent and an install
 * channel, and delete the account. No path takes a user id: handlers use the one that
 * `requireUser` left in the context, so the router must be mounted behind it. Bodies are checked
 * here, and the SQL is in `users.ts`.
 */
import { deleteMailOfAccount } from '@cloud/areas/mail/mail'
import { readBody, text } from '@cloud/http/input'
import { notFound } from '@cloud/http/refusal'
import type { AiConsentReport, AttributionReport, ProfileChanges, ProfileReply } from '@shared/cloud/account'
import * as z from 'zod'
import { userRouter } from './user-router'
import { deleteUser, MAX_NAME_LENGTH, setAiConsent, setInstallChannelOnce, type User, updateProfile } from './users'

export const accountRoutes = userRouter()
  .get('/profiles/me', (c) => c.json(profileReply(c.var.user)))

  .patch('/profiles/me', async (c) => {
    // All fields are optional, and one left out keeps its value. The role is not among them.
    const changes: ProfileChanges = await readBody(c, {
      full_name: text(MAX_NAME_LENGTH).optional(),
      display_name: text(MAX_NAME_LENGTH).optional(),
      voice_purpose: z.enum(['notes', 'captions']).optional(),
    })
    const user = updateProfile(c.var.store, c.var.user.id, changes)
    // No row comes back when the account was deleted while this request was under way.
    if (!user) throw notFound('Profile')
    return c.json(profileReply(user))
  })

  .put('/profiles/me/ai-consent', async (c) => {
    const report: AiConsentReport = await readBody(c, { status: z.enum(['granted', 'denied']) })
    setAiConsent(c.var.store, c.var.user.id, report.status)
    return c.json(report)
  })

  .post('/profiles/me/attribution', async (c) => {
    const { channel }: AttributionReport = await readBody(c, { channel: text(24, 1) })
    // A later report gets the same reply, but the first channel stays.
    setInstallChannelOnce(c.var.store, c.var.user.id, channel)
    return c.json({ success: true })
  })

  .delete('/account', (c) => {
    const { store, user } = c.var
    // Mail is found by address, not by user id, so it needs a step of its own. In one transaction
    // either both go or neither does.
    store.transaction(() => {
      deleteMailOfAccount(store, user.email)
      deleteUser(store, user.id)
    })
    return c.json({ success: true })
  })

/**
 * Copies field by field, so that `password_hash` and other columns stay on the server. A
 * `voice_purpose` of null is sent as `notes` with `voicePurposeChosen` false, which tells the
 * default from a real choice of `notes`.
 */
function profileReply(user: User): ProfileReply {
  return {
    profile: {
      id: user.id,
      email: user.email,
      full_name: user.full_name,
      display_name: user.display_name,
      avatar_url: user.avatar_url,
      role: user.role,
      voicePurpose: user.voice_purpose ?? 'notes',
      voicePurposeChosen: user.voice_purpose !== null,
      ai_consent: user.ai_consent,
      created_at: user.created_at,
    },
  }
}
