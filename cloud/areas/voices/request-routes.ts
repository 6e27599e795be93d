/** Asks people for their voice, with a link that works once. */
import { userRouter } from '@cloud/areas/account/user-router'
import { nameOfUser } from '@cloud/areas/account/users'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { deliverMail } from '@cloud/areas/mail/mail'
import { contactOf } from '@cloud/areas/people/contacts'
import { readDirectory } from '@cloud/areas/people/directory'
import { nextEmailAt } from '@cloud/areas/voices/store/person-voices'
import { insertRequest, isOpen, listRequests, refusesContact } from '@cloud/areas/voices/store/requests'
import { readBody, text } from '@cloud/http/input'
import { invalid, Refusal } from '@cloud/http/refusal'
import { webUrlOf } from '@cloud/store/service-values'
import { MOST_KEPT_VOICES } from '@node/speakers/in-person'
import type { VoiceAskProblem, VoiceAskResult } from '@shared/cloud/voices'
import { cleanSpeakerName } from '@shared/speakers/names'
import { isEmail } from '@shared/text/email'
import { foldWords } from '@shared/text/fold'
import { DAY } from '@shared/time/durations'
import * as z from 'zod'
import { listVoices } from './known-voices'
import { requestPathOf } from './pages/request'
import { voiceWords } from './pages/words'

/**
 * Counts links as well as e-mails.
 */
const MOST_REQUESTS_A_DAY = 20

const ask = {
  name: text(80, 1),
  reason: z.enum(['general', 'captions']).default('general'),
  send: z.enum(['email', 'link']).optional(),
  personKey: text(300, 1).optional(),
  locale: text(35).optional(),
  newPerson: z.literal(true).optional(),
  email: text(320).optional(),
}

/**
 * All refusals come before insertRequest, so a refused question leaves no request and sends
 * nothing. The order also decides which reason the user reads when several apply.
 */
export const voiceRequestRoutes = userRouter().post('/invites', async (c) => {
  // Without `send`, a typed address means an e-mail and no address means a link.
  const {
    email: typedEmail,
    send = typedEmail ? 'email' : 'link',
    locale = null,
    reason,
    ...asked
  } = await readBody(c, ask)
  const { store, user } = c.var
  const name = cleanSpeakerName(asked.name)
  const directory = readDirectory(store, user.id)
  // A key sent by the page goes before the name, so the right person is found even if the name is
  // written differently.
  const personKey = directory.resolve(asked.personKey ?? name)
  if (personKey === '') throw invalid('The name needs a letter or a digit')
  const person = directory.people.get(personKey)
  const typed = typedEmail && normalizeEmail(typedEmail)
  if (typed && !isEmail(typed)) throw invalid('email must be an e-mail address')
  // A typed address wins over the one in the person's contact details.
  const email = typed || (person && contactOf(person).email) || null

  // Folded as the key is, so upper and lower case make no difference. A name that the account
  // lacks folds to nothing and can't match, because an empty key was refused above.
  const ownNames = [user.display_name, user.full_name].map((own) => foldWords(own ?? ''))
  if (ownNames.includes(personKey) || email === user.email) throw refusal('IS_YOU', 'This is you.')
  if (person?.hidden) throw refusal('PERSON_HIDDEN', 'This person is hidden on People.')
  const samples = listVoices(store, user.id).filter((sample) => sample.personKey !== null)
  if (samples.some((sample) => sample.personKey === personKey)) {
    throw refusal('ALREADY_APPROVED', 'This voice is saved already.')
  }
  const requests = listRequests(store, user.id)
  // Open questions to others hold a place, since each may be answered with yes. An earlier
  // question to this same person is not counted, or asking again could fail because of itself.
  const open = requests.filter((request) => isOpen(store, request) && request.personKey !== personKey)
  // With 3 kept voices and 2 open questions to others, 5 places are taken.
  if (samples.length + open.length >= MOST_KEPT_VOICES) throw refusal('LIMIT_REACHED', 'No more voices can be kept.')
  // The last 24 hours, not the calendar day, so places come back one by one.
  const yesterday = store.timeIn(-DAY)
  if (requests.filter(({ createdAt }) => createdAt > yesterday).length >= MOST_REQUESTS_A_DAY) {
    throw refusal('DAILY_LIMIT', 'That was the last request for today.', 429)
  }
  // These checks concern only mail that the service sends. A link is passed on by the user.
  if (send === 'email') {
    if (!email) throw refusal('NO_EMAIL', 'There is no e-mail address of this person.')
    if (refusesContact(store, email)) throw refusal('DO_NOT_CONTACT', 'This person wants no such e-mails.')
    // Looks at this user's requests to the same address. The time is sent along with the refusal,
    // so the page can say when it is possible again.
    const retryAfter = nextEmailAt(requests.filter((request) => request.email === email))
    if (retryAfter && Date.parse(retryAfter) > store.now()) {
      throw refusal('EMAIL_RECENTLY_SENT', 'An e-mail was sent to this person already.', 409, { retryAfter })
    }
  }

  // For a link no address is stored, even if the person's contact details have one.
  const sentTo = send === 'email' ? email : null
  // Has to come before the mail, because the link is made from the new request's token.
  const request = insertRequest(store, user.id, { personKey, name, email: sentTo, reason, locale })
  const linkPath = requestPathOf(request.token)
  // The language chosen for the person who is asked, for the mail and for the text to share.
  const { say } = voiceWords(locale)
  const requester = nameOfUser(user)
  if (sentTo) {
    deliverMail(store, {
      to: sentTo,
      kind: `voice:${user.id}`,
      subject: say('askTitle', { name: requester }),
      text: say(reason === 'captions' ? 'askCaptions' : 'askNotes', { name: requester }),
      linkLabel: say('mailLabel'),
      linkPath,
    })
  }
  // The mail is given only the path, while the user needs the full address to pass on.
  const url = webUrlOf(store) + linkPath
  const { id, expiresAt } = request
  return c.json<VoiceAskResult>({ id, url, expiresAt, emailed: sentTo !== null, shareText: say('share', { url }) })
})

/**
 * 429 is for the daily limit, the one refusal that waiting alone resolves for certain.
 */
function refusal(code: VoiceAskProblem, message: string, status: 409 | 429 = 409, details = {}): Refusal {
  return new Refusal(status, code, message, details)
}
