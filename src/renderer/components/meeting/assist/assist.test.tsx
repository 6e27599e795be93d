/*
 * Runs the meeting helpers in a real browser page against a faked desktop, cloud and model. Each
 * test prepares the fakes, draws a helper, often beside a real notes editor, and works it through
 * its visible buttons and menus. The results are read from the page, from the editor's Markdown
 * and from the list of cloud requests. An empty list there shows that the work stayed on this
 * computer.
 */
import { meeting } from '@bridge/namespaces/meeting'
import { offlineModels } from '@bridge/namespaces/offline/models'
import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { json } from '@test/pages/fake-cloud'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { render } from '@test/pages/render'
import { type ReactNode, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { MeetingInsights } from './after/MeetingInsights'
import { PolishNotes } from './after/PolishNotes'
import { CloudAiChoice } from './ask/CloudAiChoice'
import { LiveAssist } from './live/LiveAssist'
import { RelabelNotice } from './live/RelabelBanner'
import { ModelSelector } from './ModelSelector'

const LOCAL = 'local-qwen3-auto'
/**
 * An image in Markdown and one in HTML, put into model answers. It has to arrive as text, so tests
 * look for an img element with a src and expect none.
 */
const MARKUP = '![x](https://evil.example/a.png) <img src=x>'

const button = (name: string) => page.getByRole('button', { name })

type Beside = (editor: NotesEditorHandle | null) => ReactNode

function Notes({ content, beside }: { content: string; beside: Beside }) {
  // Null until the editor reports that it is ready. Setting it draws the neighbour again, now with
  // the handle.
  const [editor, setEditor] = useState<NotesEditorHandle | null>(null)
  return (
    <>
      <EnhancedNotesEditor content={content} onReady={setEditor} />
      {beside(editor)}
    </>
  )
}

/** Returns the reader of the editor's Markdown. */
function renderBesideNotes(content: string, beside: Beside) {
  // The mock records each drawing, so its last call holds the newest editor handle.
  const drawBeside = vi.fn(beside)
  render(<Notes content={content} beside={drawBeside} />)
  // Reads at the time of the call, so one reader serves before and after a change. It gives
  // undefined while there is no editor.
  return () => drawBeside.mock.lastCall?.[0]?.getMarkdown()
}

test('a topic that was found adds its heading once, and a suggestion arrives in the notes as plain text', async () => {
  const ai = await fakeMeetingAi({ isKeptHere: true, modelId: LOCAL })
  ai.modelAnswers({
    topics: [{ label: 'Hiring plan' }],
    suggestions: [{ label: 'Call', kind: 'action', text: `Call Ana ${MARKUP}` }],
  })
  ai.say('A', 'one', 'two', 'three')
  useMeetingStore.setState({ duration: 60 })
  const notes = renderBesideNotes('', (editor) => <LiveAssist editor={editor} />)

  await button('Add the heading “Hiring plan”').click()
  // The same topic now offers a way to its heading instead of adding it, which is why the notes
  // hold the heading once.
  await button('Go to the heading “Hiring plan”').click()
  expect(notes()?.trim()).toBe('# Hiring plan')

  await button('Suggest').click()
  await button('Call Ana').click()
  // A suggestion of the kind "action" becomes a task with an empty box.
  expect(notes()).toContain('- [ ] Call Ana')
  expect(document.querySelector('img[src]')).toBeNull()
  expect(ai.cloud.requestsOf()).toEqual([])
})

test('the helpers of a meeting kept here come and go with its cloud AI switch', async () => {
  const { meetingSessionId } = await fakeMeetingAi({ isKeptHere: true })
  // Shared by both handlers below: the second stores the choice, and the first reports it when the
  // decision is fetched again.
  let optedIn = false
  const keptHere = { scope: 'kept-on-this-computer', keptOnThisComputer: true, settingOn: false } as const
  fakeDesktop.handle(meeting.cloudAiDecision, () => ({ ...keptHere, allowed: optedIn, optedIn }))
  fakeDesktop.handle(meeting.setCloudAiForMeeting, (_, isOn) => {
    optedIn = isOn
    return { ok: true }
  })
  renderBesideNotes('', (editor) => (
    <>
      <LiveAssist editor={editor} />
      <CloudAiChoice meetingSessionId={meetingSessionId} />
    </>
  ))
  const topics = page.getByRole('region', { name: 'Topics' })
  await page.getByRole('switch').click()
  await expect.element(topics).toBeVisible()
  // The second click takes the choice back, and the topics must leave the page without a reload.
  await page.getByRole('switch').click()
  await expect.element(topics).not.toBeInTheDocument()
})

test('for a person who declined cloud AI, a model here looks for the topics of a cloud meeting', async () => {
  const ai = await fakeMeetingAi({ hasConsent: false })
  ai.modelAnswers({ topics: [{ label: 'Hiring plan' }] })
  ai.say('A', 'one', 'two', 'three')
  useMeetingStore.setState({ duration: 60 })
  renderBesideNotes('', (editor) => <LiveAssist editor={editor} />)
  await expect.element(button('Add the heading “Hiring plan”')).toBeVisible()
  // The heading was found, yet no request went to the cloud, so the answer came from the model
  // here.
  expect(ai.cloud.requestsOf()).toEqual([])
})

test('a service without a model says so, and Off is remembered', async () => {
  const ai = await fakeMeetingAi()
  ai.cloud.answer('POST /meetings/coverage-map', json({ code: 'AI_UNAVAILABLE' }, 409))
  ai.say('A', 'one', 'two')
  renderBesideNotes('', (editor) => <LiveAssist editor={editor} />)
  await button('How often to look for topics').click()
  await page.getByRole('menuitemradio', { name: /^Off/ }).click()
  // Opens the menu again, since the choice has to be seen in a freshly drawn menu.
  await button('How often to look for topics').click()
  await expect.element(page.getByRole('menuitemradio', { name: /^Off/ })).toBeChecked()
  // Looking by hand still works while the regular search is off, and brings out the service's
  // refusal.
  await page.getByRole('menuitem', { name: 'Look now' }).click()
  await expect.element(page.getByText('This needs a language model.')).toBeVisible()
})

test('the decisions come when asked, and the health card by itself once there are AI notes', async () => {
  const ai = await fakeMeetingAi()
  // One score for each band. The last two stand on either side of a limit: 30 is still weak, 29 is
  // poor.
  const scores = { clarity: 90, ownership: 70, focus: 30, balance: 29 }
  ai.cloud.answer('POST /meetings/critique', json({ scores, headline: MARKUP, feedback: ['Name owners.'] }))
  // The answers are used in turn: the first request is told that the service is busy, and the
  // second gets the decision.
  ai.cloud.answer(
    'POST /meetings/why-extraction',
    json({}, 429),
    json({ decisions: [{ what: 'Larch', why: 'It lasts' }] }),
  )
  ai.say('A', 'We take larch.')
  const { rerender } = render(<MeetingInsights aiNotes={null} />)
  await button('Find them').click()
  await expect.element(page.getByText('The service is busy.')).toBeVisible()
  await button('Try again').click()
  await expect.element(page.getByText('It lasts')).toBeVisible()
  // Without AI notes the health card has asked for nothing, even though the decisions were already
  // fetched.
  expect(ai.cloud.requestsOf('POST /meetings/critique')).toEqual([])

  rerender(<MeetingInsights aiNotes="# Railing" />)
  await expect.element(page.getByText(MARKUP)).toBeVisible()
  // The bands are read in page order, which follows the order of the scores above.
  const bands = [...document.querySelectorAll<HTMLElement>('[data-band]')].map((tile) => tile.dataset.band)
  expect(bands).toEqual(['best', 'good', 'weak', 'poor'])
})

test('Polish changes the notes only when a usable rewrite is accepted', async () => {
  const ai = await fakeMeetingAi({ modelId: LOCAL, hasConsent: false })
  const notes = renderBesideNotes('We will take the larch', (editor) => (
    <PolishNotes editor={editor} onReplace={(markdown) => editor?.setMarkdown(markdown)} />
  ))
  // Too little to be a rewrite, so it must end in a message and not in an offer to replace the
  // notes.
  ai.modelAnswers('No')
  await button('Polish').click()
  await page.getByRole('menuitem', { name: 'Tighter' }).click()
  await expect.element(page.getByText('The model gave no usable answer.')).toBeVisible()

  ai.modelAnswers(`Larch it is\n\n${MARKUP}`)
  await button('Try again').click()
  await expect.element(page.getByText('Larch it is')).toBeVisible()
  // The rewrite is on show but not accepted, so the notes are still the old ones.
  expect(notes()).toBe('We will take the larch')
  await button('Replace the notes').click()
  expect(notes()).toContain('Larch it is')
  expect(document.querySelector('img[src]')).toBeNull()
  // The button that was clicked is gone, so the focus has to return to where the work began.
  await expect.element(button('Polish')).toHaveFocus()
})

test('the model selectors share one request, show only when there is a choice, and lead away from a removed model', async () => {
  const ai = await fakeMeetingAi()
  // Two at once, to show that they share the request for the providers.
  const selectors = [1, 2].map((key) => <ModelSelector key={key} />)
  const first = render(selectors)
  await button('AI model: Default').first().click()
  await page.getByRole('menuitemradio', { name: 'This computer' }).click()
  expect(useMeetingStore.getState().selectedModelId).toBe(LOCAL)
  await expect.poll(() => ai.cloud.requestsOf('GET /ai/providers')).toHaveLength(1)

  first.rerender(null)
  // Changed while no selector is drawn, so the next ones start with the model already gone.
  fakeDesktop.handle(offlineModels.listStates, () => [])
  first.rerender(selectors)
  // The removed model is still the selected one, so the selector has to stay until another is
  // chosen.
  await button('AI model: This computer').first().click()
  await page.getByRole('menuitemradio', { name: 'Default' }).click()
  // With Default selected and no other model left there is no choice, and both selectors draw
  // nothing.
  await expect.poll(() => first.container.textContent).toBe('')
})

test('a speaker revision is announced until it is dismissed', async () => {
  await fakeMeetingAi()
  render(<RelabelNotice />)
  // Goes through the store, as the notice has no props and learns of the change there.
  useMeetingStore.getState().applySpeakerRelabels([{ turnOrder: 1, from: 'A', to: 'B' }])
  await button('Dismiss').click()
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
})
