/** The page on which somebody takes back the voice that a user keeps of them. */

import { getUser } from '@cloud/areas/account/users'
import type { Mail } from '@cloud/areas/mail/mail'
import { markWithdrawn } from '@cloud/areas/voices/store/requests'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import { hashToken } from '@cloud/http/tokens'
import { renderEnding } from '@cloud/pages/reply'
import type { Store } from '@cloud/store/store'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { forgetPerson } from '../known-voices'
import { voiceWords } from './words'

const WITHDRAW_PATH = '/voice/withdraw/'

export function withdrawPathOf(token: string): string {
  return WITHDRAW_PATH + token
}

export function withdrawMail(about: {
  email: string
  /** Of the person. */
  language: string | null
  token: string
  sampleId: string
  requester: string
}): Omit<Mail, 'sentAt'> {
  const { say } = voiceWords(about.language)
  const name = about.requester
  return {
    to: about.email,
    kind: `voice:${about.sampleId}`,
    subject: say('keptSubject', { name }),
    text: say('withdraw', { name }),
    linkLabel: say('takeBack'),
    linkPath: withdrawPathOf(about.token),
  }
}

interface KeptVoice {
  userId: string
  personKey: string
  requester: string
  language: string | null
}

/** `cleanUp` removes the files of what was deleted. */
export function withdrawPage(cleanUp: () => Promise<void>) {
  return openRouter()
    .get(`${WITHDRAW_PATH}:token`, (c) => {
      const voice = findVoice(c.var.store, c.req.param('token'))
      if (!voice) return renderWithdrawn(c)
      const { language, say } = voiceWords(voice.language)
      const name = voice.requester
      const action = html`<form method="post"><button class="button main">${say('takeBack')}</button></form>`
      return renderEnding(c, { title: say('withdrawTitle'), text: say('withdraw', { name }), action }, 200, language)
    })

    .post(`${WITHDRAW_PATH}:token`, async (c) => {
      const { store } = c.var
      const voice = findVoice(store, c.req.param('token'))
      if (voice) {
        store.transaction(() => {
          forgetPerson(store, voice.userId, voice.personKey)
          markWithdrawn(store, voice.userId, voice.personKey)
        })
        await cleanUp()
      }
      return renderWithdrawn(c, voice)
    })
}

/** Also for a link whose voice is gone already: that is what its owner wants to know. */
function renderWithdrawn(c: Context<ServiceEnv>, voice?: KeptVoice) {
  const { language, say } = voiceWords(voice?.language)
  return renderEnding(c, { title: say('withdrawnTitle'), text: say('withdrawn') }, 200, language)
}

function findVoice(store: Store, token: string): KeptVoice | undefined {
  const voice = store.get<Omit<KeptVoice, 'requester'>>(
    `SELECT user_id AS userId, person_key AS personKey, consent_json ->> 'language' AS language
     FROM voice_samples WHERE withdraw_token_hash = ?`,
    hashToken(token),
  )
  const user = voice && getUser(store, voice.userId)
  return user && { ...voice, requester: user.display_name ?? user.full_name ?? user.email }
}
