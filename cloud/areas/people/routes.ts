/*
 * Serves the people routes: each handler checks its input, finds the person, hands the change to a
 * function of its own and answers with the state read afterwards. People are found through
 * requirePerson, which accepts aliases and typed names, so handlers write under the key of the
 * person found and not under the text that was sent. Since a directory read before a write does
 * not show it, replies to changes go through currentSummary.
 */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { normalizeEmail } from '@cloud/areas/mail/address'
import { requireTranscript } from '@cloud/areas/transcripts/access'
import { readBody, readCount, readQuery, text } from '@cloud/http/input'
import { invalid, notFound } from '@cloud/http/refusal'
import {
  type NotSameReply,
  PEOPLE_PAGE_SIZE,
  type PeopleMerged,
  type PersonAlias,
  type PersonCompany,
  type PersonEmailReply,
  type PersonSummary,
  type RecordingPeople,
  type RenamedPerson,
  type TidyDismissal,
} from '@shared/cloud/people'
import { cleanSpeakerName } from '@shared/speakers/names'
import { isEmail } from '@shared/text/email'
import { foldWords } from '@shared/text/fold'
import type { Context } from 'hono'
import * as z from 'zod'
import {
  decideEmail,
  insertAlias,
  refuseSuggestion,
  renameCompany,
  renameInTranscripts,
  setCompany,
  setGivenName,
  setVisibility,
  undoMerge,
  withdrawRefusals,
} from './changes'
import { createGuestNamer, listCompanies, listEmailOptions, suggestRecipients } from './contacts'
import { type Directory, guestsOf, type Person, readDirectory } from './directory'
import { listPeople } from './list'
import { detailOf, summaryOf } from './replies'
import { suggestTidying } from './tidy'

type PeopleContext = Context<UserEnv>

const key = text(1000, 1)
const sort = z.enum(['recent', 'most', 'least', 'az']).default('recent')
const view = z.enum(['active', 'hidden']).default('active')
const decision = z.enum(['confirm', 'reject', 'forget'])
const tidyKind = z.enum(['variant', 'turn_round', 'not_person', 'you'])
/**
 * A company from the list is chosen by key, a new one by name, and null takes the choice back.
 */
const companyChoice = z.union([z.object({ key }), z.object({ name: text(200, 1) })]).nullable()

/** Paths with a fixed word come before those with a person's key. */
export const peopleRoutes = userRouter()
  .get('/people', (c) =>
    c.json(
      listPeople(directoryOf(c), {
        sort: readQuery(c, 'sort', sort),
        limit: Math.min(readCount(c, 'limit') ?? PEOPLE_PAGE_SIZE, PEOPLE_PAGE_SIZE),
        cursor: c.req.query('cursor'),
        company: c.req.query('company'),
        isHidden: readQuery(c, 'view', view) === 'hidden',
      }),
    ),
  )

  .get('/people/in-recording/:transcriptId', (c) => {
    // Comes first, so somebody who may not read the recording is refused before any guest is
    // looked at.
    const { id, attendeeNames } = requireTranscript(c, c.req.param('transcriptId'))
    const nameOf = createGuestNamer(directoryOf(c))
    // A guest without an address is dropped. The name comes from the directory's view of the
    // guest, so a confirmed address can show a name that the invitation lacks.
    const people = guestsOf(attendeeNames).flatMap(({ name, email }) =>
      email ? [{ name: nameOf({ name, email }), email }] : [],
    )
    return c.json<RecordingPeople>({ transcriptId: id, people })
  })

  .get('/sharing/suggestions', (c) =>
    c.json({ success: true, suggestions: suggestRecipients(c.var.store, c.var.user, directoryOf(c)) }),
  )

  .post('/people/merge', async (c) => {
    const { from, into } = await readBody(c, { from: key, into: key })
    // Both lookups follow aliases, so a merge made earlier gives the same person twice. The
    // comparison is by identity and depends on two reads of the directory, with no change between
    // them, returning the same object.
    const [moved, kept] = [requirePerson(c, from), requirePerson(c, into)]
    // Either side may be the alias. With 'priya n' already part of 'priya nair', merging them
    // again finds that alias and returns it, while 'priya nair' into itself finds none and is
    // refused.
    const earlier = kept.aliases.find((alias) => [from, into].map(foldWords).includes(alias.key))
    if (moved === kept && !earlier) throw invalid('from and into must be two people')
    const alias = moved === kept && earlier ? earlier : insertAlias(c.var.store, c.var.user.id, moved, kept)
    return c.json<PeopleMerged>({ alias, person: currentSummary(c, kept.key), alreadyMerged: moved === kept })
  })

  .delete('/people/aliases/:key', (c) => {
    const removed = undoMerge(c.var.store, c.var.user.id, c.req.param('key'))
    if (!removed) throw notFound('Alias')
    return c.json<{ removed: Omit<PersonAlias, 'createdAt'> }>({ removed })
  })

  .post('/people/visibility', async (c) => {
    const { keys, ...state } = await readBody(c, {
      keys: z.array(key).min(1).max(10_000),
      hidden: z.boolean(),
      notPerson: z.boolean(),
    })
    // Everybody is looked up before the first write, so one unknown key refuses the request with
    // nothing changed.
    const people = keys.map((each) => requirePerson(c, each))
    c.var.store.transaction(() => {
      for (const person of people) setVisibility(c.var.store, c.var.user.id, person.key, state)
    })
    return c.json<{ people: PersonSummary[] }>({ people: people.map((person) => currentSummary(c, person.key)) })
  })

  .put('/people/companies/:key', async (c) => {
    const { name } = await readBody(c, { name: text(1000) })
    const company = { key: c.req.param('key'), name: requireName(name) }
    renameCompany(c.var.store, c.var.user.id, company)
    return c.json<PersonCompany>(company)
  })

  .get('/people/tidy/suggestions', (c) => c.json({ suggestions: suggestTidying(directoryOf(c), c.var.user) }))

  .post('/people/tidy/dismissals', async (c) => {
    const dismissal: TidyDismissal = await readBody(c, {
      kind: tidyKind,
      key,
      other: key.optional(),
      dismissed: z.boolean().default(true),
    })
    const { store, user } = c.var
    // Without the field, dismissed is true; sending false takes an earlier answer back, and the
    // suggestion can return.
    if (dismissal.dismissed) refuseSuggestion(store, user.id, dismissal)
    else withdrawRefusals(store, user.id, dismissal.key, dismissal.other)
    return c.json<TidyDismissal>(dismissal)
  })

  .get('/people/:key', (c) => {
    const person = requirePerson(c, c.req.param('key'))
    return c.json({ person: detailOf(c.var.store, c.var.user, directoryOf(c), person) })
  })

  .put('/people/:key/email', async (c) => {
    const sent = await readBody(c, { email: text(320, 3), decision })
    // Normalized before the check, so the address that is validated is also the one stored and
    // returned.
    const email = normalizeEmail(sent.email)
    if (!isEmail(email)) throw invalid('email must be an e-mail address')
    const person = requirePerson(c, c.req.param('key'))
    // The decision is passed on for the person's own key and for each alias, as the person may be
    // known by the address under any of them.
    decideEmail(
      c.var.store,
      c.var.user.id,
      [person, ...person.aliases].map(({ key }) => key),
      email,
      sent.decision,
    )
    const { contact } = currentSummary(c, person.key)
    return c.json<PersonEmailReply>({ personKey: person.key, email, decision: sent.decision, contact })
  })

  .get('/people/:key/email-options', (c) => {
    const person = requirePerson(c, c.req.param('key'))
    const options = listEmailOptions(c.var.store, c.var.user.id, directoryOf(c), person)
    return c.json({ personKey: person.key, options })
  })

  .put('/people/:key/name', async (c) => {
    const { alsoInTranscripts, name: typed } = await readBody(c, {
      name: text(1000).nullable(),
      alsoInTranscripts: z.boolean(),
    })
    const { store, user } = c.var
    const person = requirePerson(c, c.req.param('key'))
    const name = typed === null ? null : requireName(typed)
    const counts = { personKey: person.key, renamedSpeakers: 0, recordings: 0 }
    // A null name always goes this way, even with alsoInTranscripts, because there is no text to
    // write into the transcripts. The counts then stay at zero.
    if (name === null || !alsoInTranscripts) setGivenName(store, user.id, person.key, name)
    else Object.assign(counts, renameInTranscripts(store, user.id, person, name))
    return c.json<RenamedPerson>({ ...counts, name: currentSummary(c, counts.personKey).name })
  })

  .put('/people/:key/company', async (c) => {
    const { company } = await readBody(c, { company: companyChoice })
    const person = requirePerson(c, c.req.param('key'))
    const { store, user } = c.var
    // keyOfCompany runs before setCompany, so a company typed by name has its name stored before
    // the person points to it.
    setCompany(store, user.id, person.key, keyOfCompany())
    return c.json({ personKey: person.key, company: currentSummary(c, person.key).company })

    function keyOfCompany(): string {
      if (company === null) return ''
      if ('key' in company) return company.key
      const name = requireName(company.name)
      // Names are compared folded, so typing 'LIND' while 'Lind' is listed reuses that company's
      // key. With no match, 'Port  office' becomes the key 'port office' with the name 'Port
      // office'.
      const known = listCompanies(directoryOf(c)).find((each) => foldWords(each.name) === foldWords(name))
      const added = known ?? { key: foldWords(name), name }
      if (!known) renameCompany(store, user.id, added)
      return added.key
    }
  })

  .post('/people/:key/not-same', async (c) => {
    const { other } = await readBody(c, { other: key })
    // Both are looked up, so a refusal sent with an alias is stored under the key of the person it
    // belongs to.
    const [person, second] = [requirePerson(c, c.req.param('key')), requirePerson(c, other)]
    refuseSuggestion(c.var.store, c.var.user.id, { kind: 'not_same', key: person.key, other: second.key })
    return c.json<NotSameReply>({ personKey: person.key, otherKey: second.key, refused: true })
  })

  .delete('/people/:key/not-same/:other', (c) => {
    // The keys are used as they stand in the path, without looking anybody up. Their order does
    // not matter to the pair.
    const { key: personKey, other: otherKey } = c.req.param()
    withdrawRefusals(c.var.store, c.var.user.id, personKey, otherKey)
    return c.json<NotSameReply>({ personKey, otherKey, refused: false })
  })

/**
 * Call it again after a write; a directory held from before still describes the old state.
 */
function directoryOf(c: PeopleContext): Directory {
  return readDirectory(c.var.store, c.var.user.id)
}

/** By a key, by a name as somebody typed it, or by the name that People shows. */
function requirePerson(c: PeopleContext, typed: string): Person {
  // The key or alias is tried first and the shown name second. Somebody with the key 'tomas f' and
  // the given name 'Tomás' is found by 'Tomás' only through the second step.
  const { people, resolve } = directoryOf(c)
  const folded = foldWords(typed)
  const person = people.get(resolve(typed)) ?? [...people.values()].find(({ name }) => foldWords(name) === folded)
  // Text that folds to nothing is refused even if a lookup gave somebody.
  if (!person || folded === '') throw notFound('Person')
  return person
}

/** After a change. */
function currentSummary(c: PeopleContext, personKey: string): PersonSummary {
  // Takes the exact key and follows no alias, so callers pass the key that holds after the change.
  const directory = directoryOf(c)
  const person = directory.people.get(personKey)
  if (!person) throw notFound('Person')
  return summaryOf(directory, person)
}

/** A name without a letter or a digit could be neither found nor told from another such name. */
function requireName(typed: string): string {
  // Checked after cleaning, and the cleaned form is what callers store: ' Tomás ' becomes 'Tomás',
  // while '..' is refused.
  const name = cleanSpeakerName(typed)
  if (foldWords(name) === '') throw invalid('The name needs a letter or a digit')
  return name
}
