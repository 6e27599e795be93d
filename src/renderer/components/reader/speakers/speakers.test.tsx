/*
 * Runs the speakers panel, the menu on a paragraph's speaker and the list of open items in a
 * browser page, with fakes answering for the desktop and the cloud. A test sets the answers and
 * the cached data first, then renders, clicks or types, and compares what is shown with the calls
 * that the fakes recorded. The query cache is the state that tests and components share, so
 * writing to it stands for news that arrives while the page is open. One test calls the rename
 * directly, without a page.
 */
import { offlineModels } from '@bridge/namespaces/offline/models'
import { offlineQueue } from '@bridge/namespaces/offline/queue'
import { offlineVoice } from '@bridge/namespaces/offline/voice'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { renameSpeaker } from '@renderer/lib/reader/rename-speaker'
import type { StoredSpeakerSuggestions } from '@shared/cloud/speakers'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { refusal } from '@shared/results'
import { useQuery } from '@tanstack/react-query'
import { type CloudAnswer, fakeCloud, json, storeSession } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { inReader, openRecording } from '@test/pages/reader-page'
import { render } from '@test/pages/render'
import { watchToasts } from '@test/pages/toasts'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { OpenItems } from './OpenItems'
import { ParagraphSpeakerMenu } from './ParagraphSpeakerMenu'
import { WhoSpoke } from './WhoSpoke'

function keep(recording: OpenRecording) {
  // The key is the one that `Changing` reads, so a later write to the cache reaches the rendered
  // panel.
  queryClient.setQueryData(queryKeys.transcript(recording.id), recording.detail)
  return recording
}

/** Shown again after each change, as on the page. */
function Changing({ recording }: { recording: OpenRecording }) {
  // A disabled query does not fetch by itself. It follows what is written to the cache, and the
  // recording's own detail is used while the cache is empty.
  const { data } = useQuery<OpenRecording['detail']>({ queryKey: queryKeys.transcript(recording.id), enabled: false })
  return <WhoSpoke recording={{ ...recording, detail: data ?? recording.detail }} />
}

test('a name that cannot be saved yet is taken back, and its suggestion can be accepted again', async () => {
  const toasts = watchToasts()
  let endComparison = (_voices: { ok: true; suggestions: [] }) => {}
  // The promise stays open until the test calls `endComparison`, which keeps the comparison
  // running while the suggestion is accepted and dismissed. The empty function above is replaced
  // as soon as the comparison is asked for.
  fakeDesktop.handle(offlineVoice.matchRecording, () => new Promise((resolve) => (endComparison = resolve)))
  fakeDesktop.handle(offlineModels.listStates, () => [])
  // With this refusal the rename fails, so the suggestion must not be recorded as accepted and has
  // to stay on the page.
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => refusal('SPEAKERS_PENDING', 'wait'))
  const recording = keep(openRecording())
  // The id lacks the prefix of a voice match, so merging treats it as a suggestion drawn from the
  // text. It would survive the comparison if it were still in the cache.
  const suggestion = { id: 's1', label: 'A', name: 'Ida', confidence: 'high' as const, reason: '"I am Ida"' }
  queryClient.setQueryData<StoredSpeakerSuggestions>(queryKeys.speakerSuggestions(recording.id), {
    suggestions: [suggestion],
    autoNamed: [],
  })
  render(inReader(<WhoSpoke recording={recording} />))
  const accept = page.getByRole('button', { name: 'Yes, this is Ida: "I am Ida" (quite sure)' })
  await accept.click()
  await expect.poll(toasts).toContainEqual(expect.stringContaining('still being added'))
  expect(fakeDesktop.callsOf(offlineQueue.setSpeakerName)).toEqual([['a', 'A', 'Ida']])
  await expect.element(accept).toBeVisible()
  await page.getByRole('button', { name: 'This is not Ida' }).click()
  await expect.element(accept).not.toBeInTheDocument()
  // The comparison of the voices, which began earlier, does not bring it back.
  endComparison({ ok: true, suggestions: [] })
  // The merged result is in the cache only when no query is fetching. Checking earlier would pass
  // even if the late comparison restored the dismissed suggestion.
  await expect.poll(() => queryClient.isFetching()).toBe(0)
  expect(queryClient.getQueryData(queryKeys.speakerSuggestions(recording.id))).toMatchObject({ suggestions: [] })
})

test('a recording on this computer says whose voices it knows, and takes a wrong name back', async () => {
  const segments = ['A', 'B'].map((speaker) => ({ speaker, start: 0, end: 9000, text: 'Yes.' }))
  const recording = keep(openRecording({ segments, speakers: [{ id: 'B', label: 'B', displayName: 'Mara' }] }))
  const chip = { label: 'Speaker A', name: 'Ida', confidence: 'medium' as const }
  // Both lists are variables because the handlers below change them, and the next comparison
  // answers with what is left.
  let suggestions = [chip]
  let autoNamed = [{ label: 'Speaker B', name: 'Mara', kind: 'self' as const }]
  fakeDesktop.handle(offlineVoice.matchRecording, () => ({ ok: true as const, suggestions, autoNamed }))
  fakeDesktop.handle(offlineVoice.refuseMatch, () => {
    suggestions = []
  })
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => {
    autoNamed = []
    return { ok: true as const, speakerNames: {} }
  })
  render(inReader(<Changing recording={recording} />))
  await page.getByRole('button', { name: 'This is not Ida' }).click()
  await page.getByRole('button', { name: 'I am not Mara' }).click()
  await expect.element(page.getByText('Named from your voice')).not.toBeInTheDocument()
  // The refusal carries the label as the comparison gave it, `Speaker A`, whereas the rename below
  // uses the transcript's label, `B`.
  expect(fakeDesktop.callsOf(offlineVoice.refuseMatch)).toEqual([['a', 'Speaker A', 'Ida']])
  // An empty name is how a given name is taken back.
  expect(fakeDesktop.callsOf(offlineQueue.setSpeakerName)).toEqual([['a', 'B', '']])
  // One comparison comes from showing the panel and one from taking the name back, which
  // invalidates the suggestions. Refusing a match just hides it and reports it, without comparing
  // again.
  await expect.poll(() => fakeDesktop.callsOf(offlineVoice.matchRecording).length).toBe(2)
  await expect.element(page.getByText('Looks like Ida')).not.toBeInTheDocument()
})

test('a name given to a speaker of the account is on People at once', async () => {
  await storeSession()
  fakeCloud().answer('PATCH /transcripts/t1/speakers', json({ success: true }))
  // The key extends `queryKeys.people`, so an invalidation by that prefix reaches this list as
  // well.
  const people = [...queryKeys.people, 'list']
  // A query has no state to inspect until it has data, so the list is filled before the rename.
  queryClient.setQueryData(people, [])
  const speaker = { id: 's1', label: 'A', displayName: null }
  expect(await renameSpeaker({ id: 't1', onlyHere: null }, speaker, 'Ida')).toBe(true)
  // Nothing on a page observes this list, so the mark stays set instead of being cleared by a
  // refetch.
  expect(queryClient.getQueryState(people)?.isInvalidated).toBe(true)
})

test('a recording of the cloud that was heard as one voice offers to find the speakers, and says when it cannot', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const search = 'POST /media/m1/find-speakers'
  // The service refuses with a conflict. The panel has to put that into words, and the count at
  // the end shows that the request is not repeated.
  cloud.answer(search, json({ code: 'ALREADY_RETRANSCRIBED', error: 'no' }, 409))
  render(inReader(<WhoSpoke recording={keep(openRecording({ id: 't1', mediaId: 'm1' }))} />))
  await page.getByRole('button', { name: 'Find the speakers' }).click()
  await expect.element(page.getByText('cannot be found now')).toBeVisible()
  expect(cloud.requestsOf(search)).toHaveLength(1)
})

test('beside somebody who is known, unknown speakers are not said to be the same voice, and are awaited first', async () => {
  // The second line has no speaker at all, so it counts as unknown beside the named one.
  const segments = ['Mara', null].map((speaker) => ({ speaker, start: 0, end: 90_000, text: 'Yes.' }))
  const show = (mediaStatus: 'processing' | 'completed') =>
    inReader(<WhoSpoke recording={keep(openRecording({ id: 't1', mediaId: 'm1', segments, mediaStatus }))} />)
  const { rerender } = render(show('processing'))
  await expect.element(page.getByText('Working out who speaks when')).toBeVisible()
  // The same panel gets the finished status, so the notice must follow the recording and not stay
  // as it was at the first render.
  rerender(show('completed'))
  await expect.element(page.getByText('Not everybody was told apart.')).toBeVisible()
})

test('a search for the speakers that has failed says so and can be repeated, however many voices there are', async () => {
  await storeSession()
  const cloud = fakeCloud()
  const search = 'POST /media/m1/find-speakers'
  cloud.answer(search, json({ success: true }))
  // Two voices are already told apart here, yet the failed search must still offer to be repeated.
  const segments = [...'AB'].map((speaker) => ({ speaker, start: 0, end: 9000, text: 'Yes.' }))
  // A search for speakers is recorded as a new transcription with the purpose `speakers`, and its
  // failed status brings up the message.
  const qualityCheck = { retranscribe: { purpose: 'speakers', status: 'failed' as const, requestedAt: '' } }
  render(inReader(<WhoSpoke recording={keep(openRecording({ id: 't1', mediaId: 'm1', segments, qualityCheck }))} />))
  await expect.element(page.getByText('The speakers could not be found')).toBeVisible()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect.poll(() => cloud.requestsOf(search)).toHaveLength(1)
})

test('voices that the account knows are looked for again, and it learns the user’s own', async () => {
  const toasts = watchToasts()
  const session = await storeSession()
  useAuthStore.setState({ user: session.user })
  const cloud = fakeCloud()
  // The account already has a voice of its own, so learning from this recording adds a sample to
  // it.
  const voice = { id: 'v', createdAt: '', lastMatchedAt: null }
  // One speaker stays without a name, so there is still somebody to find by voice.
  const unnamed = { id: 's2', label: 'B', displayName: null }
  const recording = keep(
    openRecording({
      id: 't1',
      mediaId: 'm1',
      segments: [...'AB'].map((speaker) => ({ speaker, start: 0, end: 9000, text: 'Yes.' })),
      speakers: [{ id: 's1', label: 'A', displayName: 'Mara' }, unnamed],
    }),
  )
  // The suggestions handler reads this at each request, so the test can begin and end the
  // recognition by setting it.
  let isRecognising = false
  cloud.answer('GET /profiles/me', json({ profile: { id: 'mara', display_name: 'Mara Lindqvist' } }))
  cloud.answer(`GET ${VOICE_PROFILES_PATH}`, json({ enabled: true, self: voice }))
  // The first click meets the refusal and the second the success, in the order in which the
  // answers are listed.
  cloud.answer(
    `POST ${VOICE_PROFILES_PATH}/self/from-recording`,
    json({ code: 'NOT_LIKE_YOU' }, 409),
    json({ id: 'w' }),
  )
  cloud.answer(`POST ${VOICE_PROFILES_PATH}/rematch`, json({ transcriptId: 't1', queued: true }))
  const suggestions: CloudAnswer = () => Response.json({ suggestions: [], autoNamed: [], isRecognising })
  cloud.answer('GET /transcripts/t1/speakers/suggestions', suggestions)
  render(inReader(<Changing recording={recording} />))

  const learn = page.getByRole('button', { name: 'Learn my voice from this' })
  await learn.click()
  await expect.poll(toasts).toEqual([expect.stringContaining('does not sound like your other samples')])
  await learn.click()
  await expect.element(page.getByText('knows your voice better now')).toBeVisible()
  // The voice is sent with the speaker's id `s1`, not the label `A`. That speaker bears the first
  // name in the account's profile.
  expect(await cloud.requestsOf(`POST ${VOICE_PROFILES_PATH}/self`)[0]?.json()).toEqual({
    transcriptId: 't1',
    speakerId: 's1',
  })

  // This has to be set before the click: suggestions are polled just while the last answer says
  // that recognition is running.
  isRecognising = true
  await page.getByRole('button', { name: 'Find people by voice' }).click()
  await expect.element(page.getByText('Listening for voices you know')).toBeVisible()
  // The next poll, up to three seconds later, sees the change from running to finished. That
  // refreshes the transcript and lets the page say that nobody else was found.
  isRecognising = false
  await expect.element(page.getByText('Nobody else was recognised.')).toBeVisible()
  await expect.element(learn).not.toBeInTheDocument()
})

test('many voices are named one after the other by keyboard, and one person keeps one spelling', async () => {
  fakeDesktop.handle(offlineModels.listStates, () => [])
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => ({ ok: true as const, speakerNames: {} }))
  // Each voice speaks slightly less than the one before, from 9000 down to 8994, so no two are
  // equally long.
  const segments = [...'ABCDEFG'].map((speaker, index) => ({ speaker, start: 0, end: 9000 - index, text: 'Yes.' }))
  const recording = keep(openRecording({ segments }))
  render(inReader(<Changing recording={recording} />))
  // Counts anew at each call, since the array of elements is a snapshot and polling needs the
  // present number.
  const voices = () => page.getByRole('listitem').elements().length
  await expect.poll(voices).toBe(5)
  await userEvent.type(page.getByRole('textbox', { name: 'Speaker A' }), 'Ida Lind{Enter}')
  // Enter saves the name and moves the focus to the button that replaces the field, so the
  // keyboard user keeps a place in the list.
  await expect.element(page.getByRole('button', { name: 'Ida Lind' })).toHaveFocus()
  // The different case and the doubled space still mean the person named above, so the spelling
  // already in use is saved.
  await userEvent.type(page.getByRole('textbox', { name: 'Speaker B' }), 'ida  lind{Enter}')
  await expect.poll(() => fakeDesktop.callsOf(offlineQueue.setSpeakerName).at(-1)).toEqual(['a', 'B', 'Ida Lind'])
  // Seven voices make six entries now, because the first two share one name.
  await page.getByRole('button', { name: 'Show all 6' }).click()
  await expect.poll(voices).toBe(6)
})

test('a name that is being typed stays when the voice is recognised meanwhile, and until it is saved', async () => {
  const toasts = watchToasts()
  fakeDesktop.handle(offlineModels.listStates, () => [])
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => refusal('SPEAKERS_PENDING', 'wait'))
  const recording = keep(openRecording())
  render(inReader(<Changing recording={recording} />))
  const row = page.getByRole('listitem')
  await userEvent.type(row.getByRole('textbox'), 'Ida')
  const speakers = [{ id: 'A', label: 'A', displayName: 'Mara' }]
  // Stands for a recognition that ends while the user is typing: the transcript now has a name for
  // the same speaker.
  queryClient.setQueryData(queryKeys.transcript(recording.id), { ...recording.detail, speakers })
  await expect.element(row.getByText('Mara')).toBeVisible()
  // The keys go to whatever has the focus, so the full name below also proves that the field was
  // neither replaced nor left.
  await userEvent.keyboard(' Lind{Enter}')
  await expect.poll(toasts).toContainEqual(expect.stringContaining('still being added'))
  // After a refused save the typed name remains, so Enter alone can try again.
  await expect.element(row.getByRole('textbox')).toHaveValue('Ida Lind')
  // From here on the save succeeds, so the same field can now close.
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => ({ ok: true as const, speakerNames: {} }))
  await userEvent.type(row.getByRole('textbox'), '{Enter}')
  await expect.element(row.getByRole('button', { name: 'Ida Lind' })).toHaveFocus()
  await expect.element(row.getByRole('textbox')).not.toBeInTheDocument()
})

test('an accepted suggestion takes the place of the letters that were typed', async () => {
  fakeDesktop.handle(offlineModels.listStates, () => [])
  fakeDesktop.handle(offlineQueue.setSpeakerName, () => ({ ok: true as const, speakerNames: {} }))
  const recording = keep(openRecording())
  // The suggestion is in the cache before the panel is rendered, so it is offered beside the field
  // from the start.
  queryClient.setQueryData<StoredSpeakerSuggestions>(queryKeys.speakerSuggestions(recording.id), {
    suggestions: [{ id: 's1', label: 'A', name: 'Ida', confidence: 'high', reason: '' }],
    autoNamed: [],
  })
  render(inReader(<Changing recording={recording} />))
  // This unfinished draft must not be saved or remain open once the suggestion is accepted.
  await userEvent.type(page.getByRole('textbox'), 'Id')
  await page.getByRole('button', { name: 'Yes, this is Ida' }).click()
  // Without `exact` the button that accepts the suggestion would match too, as its text contains
  // the name, and the check could pass before anything was saved.
  await expect.element(page.getByRole('button', { name: 'Ida', exact: true })).toBeVisible()
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
})

test('who said a paragraph is answered by a guest, or by a name and Enter', async () => {
  const segments = ['A', 'B'].map((speaker, index) => ({ speaker, start: index * 9000, end: 9000, text: 'Yes.' }))
  // The second entry is a meeting room with a calendar resource's address, so it must not be
  // offered as somebody who spoke.
  const attendeeNames = ['Ann Berg <ann@berg.example>', 'HQ Amsterdam <c_1@resource.calendar.google.com>']
  const recording = keep(openRecording({ segments, attendeeNames }))
  const onClose = vi.fn()
  fakeDesktop.handle(offlineQueue.setSegmentSpeaker, () => ({ ok: true as const }))
  render(
    inReader(
      <ParagraphSpeakerMenu
        recording={recording}
        index={1}
        name="Speaker B"
        onClose={onClose}
        onReturnFocus={() => {}}
      />,
    ),
  )
  await expect.element(page.getByRole('menuitem', { name: 'Ann Berg' })).toBeVisible()
  expect(page.getByRole('menuitem', { name: 'HQ Amsterdam' }).elements()).toEqual([])
  // Enter in an empty field chooses nothing and leaves the menu open.
  await userEvent.keyboard('{Enter}')
  expect(onClose).not.toHaveBeenCalled()
  const field = page.getByRole('textbox')
  // Chooses a word of an input method.
  field.element().dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowDown', isComposing: true, bubbles: true }))
  // While a word is being composed the arrow belongs to the input method, so it must not move the
  // focus into the list.
  await expect.element(field).toHaveFocus()
  // No choice has this name, so Enter sends it as a new name.
  await userEvent.keyboard('Sam{Enter}')
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  // A partial match is enough, as the request also carries the lines that it changes.
  expect(fakeDesktop.callsOf(offlineQueue.setSegmentSpeaker)).toMatchObject([
    [{ clientStagingId: 'a', change: { kind: 'name', name: 'Sam' } }],
  ])
})

test('a name that was typed for one paragraph is given to another as a name, never as a voice', async () => {
  const segments = [
    { speaker: 'Cleo', speakerOverride: 'Cleo', originalSpeaker: 'A', start: 0, end: 9000, text: 'Yes.' },
    { speaker: 'A', start: 9000, end: 18_000, text: 'No.' },
  ]
  // The first line shows a typed name over the voice `A`, and the second is `A` itself. The typed
  // name therefore belongs to no voice of its own.
  const recording = keep(openRecording({ segments }))
  fakeDesktop.handle(offlineQueue.setSegmentSpeaker, () => ({ ok: true as const }))
  const ignore = () => {}
  render(
    inReader(
      <ParagraphSpeakerMenu recording={recording} index={1} name="Speaker A" onClose={ignore} onReturnFocus={ignore} />,
    ),
  )
  await expect.element(page.getByRole('menuitem', { name: 'Cleo' })).toBeVisible()
  // The name matches an offered choice, and picking it must still send a name, since there is no
  // voice label to point to.
  await userEvent.keyboard('Cleo{Enter}')
  await expect
    .poll(() => fakeDesktop.callsOf(offlineQueue.setSegmentSpeaker).map(([{ change }]) => change))
    .toEqual([{ kind: 'name', name: 'Cleo' }])
})

test('the side column shows five open items until all are wanted', async () => {
  // The first of the nine items is done, which leaves eight open ones for the button to count.
  const actionItems = Array.from({ length: 9 }, (_, index) => ({
    key: `k${index}`,
    action: `Item ${index}`,
    owner: null,
    due: null,
    done: index === 0,
  }))
  render(inReader(<OpenItems recording={openRecording({ actionItems })} />))
  const count = () => page.getByRole('listitem').elements().length
  await page.getByRole('button', { name: 'Show all 8' }).click()
  await expect.poll(count).toBe(8)
  await page.getByRole('button', { name: 'Show less' }).click()
  // Showing less returns to the first limit of five.
  await expect.poll(count).toBe(5)
})
