import { meetingChat } from '@bridge/namespaces/meeting-chat'
import { offlineLocalWork } from '@bridge/namespaces/offline/local-work'
import { dispatchPaletteAsk } from '@renderer/lib/ai/palette-ask'
import type { AskAnswer, AskOptions } from '@renderer/meeting/ai/ask/types'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import type { ChatTurn } from '@shared/cloud/meeting-chat'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { fakeLocalMode } from '@test/pages/fake-local-mode'
import { fakeMeetingAi } from '@test/pages/fake-meeting-ai'
import { render } from '@test/pages/render'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { AskAnythingBar, type AskAnythingBarProps } from './AskAnythingBar'

const PICTURE = '![](data:image/png;base64,AAAA)'
const ai = (text: string) => `<!--ai-start-->\n${text}\n<!--ai-end-->`
const NOTES = `## Budget\n\nA long sentence\n\n${PICTURE}`

const box = page.getByRole('textbox', { name: 'Ask about this meeting' })
const conversation = page.getByRole('list', { name: 'Questions and answers' })
const button = (name: string) => page.getByRole('button', { name })

/** Each question stays open until the test answers it. */
async function setUp(props: AskAnythingBarProps = {}) {
  const { say } = await fakeMeetingAi()
  say('A', 'We ship on Friday.')
  if (props.onNotesEdited) useMeetingStore.setState({ status: 'completed' })
  const asked: (AskOptions & { question: string; history: ChatTurn[]; answer(answer: AskAnswer): void })[] = []
  const open = () =>
    render(
      <AskAnythingBar
        {...props}
        onAskQuestion={(question, history, options) =>
          new Promise((answer) => asked.push({ question, history, answer, ...options }))
        }
      />,
    )
  let bar = open()
  async function answer(reply: Partial<AskAnswer>) {
    await expect.element(button('Stop answering')).toBeVisible()
    asked.at(-1)?.answer({ outcome: 'answered', text: '', ...reply })
    await expect.element(button('Send')).toBeVisible()
  }
  function comeBack() {
    bar.unmount()
    bar = open()
  }
  return { asked, answer, comeBack, type: (keys: string) => userEvent.type(box, keys) }
}

test('a stopped answer keeps its beginning, and nothing that comes later is shown or stored', async () => {
  const { asked, type } = await setUp()
  await type('Points?{Enter}')
  await expect.element(conversation).toHaveTextContent('Thinking...')
  asked[0]?.onCpuRoute?.()
  await expect.element(conversation).toHaveTextContent('The CPU is working this out, which takes longer.')
  asked[0]?.onChunk?.('First point')
  await button('Stop answering').click()
  expect(asked[0]?.signal?.aborted).toBe(true)
  asked[0]?.onChunk?.('First point and more')
  asked[0]?.answer({ outcome: 'answered', text: 'First point and more' })
  await type('Next{Enter}')
  await expect.element(conversation).toHaveTextContent(/First point\s*Stopped\s*Next\s*Thinking/)
  expect(fakeDesktop.callsOf(meetingChat.saveMessage)).toEqual([])
})

test('a question for this computer says what it waits for', async () => {
  const job = { recordingId: null, startedAt: null, estimateMs: null, percent: null, cancellable: true } as const
  const summary = { ...job, id: 's', kind: 'ai', task: 'summary', subject: 'Weekly sync', state: 'running' } as const
  const question = { ...job, id: 'q', kind: 'ai', task: 'question', subject: null, state: 'waiting' } as const
  fakeDesktop.handle(offlineLocalWork.snapshot, () => ({ jobs: [summary, question], waitingForMeeting: false }))
  const { asked, type } = await setUp()
  await type('Points?{Enter}')
  await expect.element(conversation).toHaveTextContent('Thinking...')
  asked[0]?.onDevice?.()
  await expect.element(conversation).toHaveTextContent('waits until this computer has finished “Summary: Weekly sync”')
})

test('an answer goes on while its page is left, and a rewrite of the notes ends with it', async () => {
  const onNotesEdited = vi.fn()
  const { asked, answer, comeBack, type } = await setUp({ getCurrentNotes: () => NOTES, onNotesEdited })
  await type('Points?{Enter}And')
  comeBack()
  await expect.element(conversation).toHaveTextContent('Thinking...')
  await expect.element(box).toHaveValue('And')
  await userEvent.clear(box)
  await answer({ text: 'Two points' })
  await expect.element(conversation).toHaveTextContent(/^Points\?\s*Two points/)

  await type('Shorten my notes{Enter}')
  comeBack()
  await expect.element(conversation).toHaveTextContent('Stopped')
  asked.at(-1)?.answer({ outcome: 'answered', text: NOTES })
  await button('Make this more concise').click()
  await answer({ text: '## Budget' })
  expect(onNotesEdited.mock.calls).toEqual([[expect.stringMatching(/^## Budget/)]])
})

test('the history holds stored messages and no failed answer, and a catch-up has none', async () => {
  fakeDesktop.handle(meetingChat.loadMessages, () => [{ id: 'old', role: 'user', content: 'Zero', created_at: 1 }])
  const { asked, answer, type } = await setUp()
  await type('One{Enter}')
  await answer({ outcome: 'failed', text: 'Half', error: 'It broke.' })
  await expect.element(page.getByRole('alert')).toHaveTextContent('It broke.')
  await type('Two{Enter}')
  await answer({ outcome: 'failed', error: 'Again.' })
  await button('Try again').click()
  await answer({ text: 'Second', source: 'device' })
  await expect.element(conversation).toHaveTextContent('On this computer')
  expect(fakeDesktop.callsOf(meetingChat.saveMessage).map((call) => call[3])).toEqual(['Two', 'Second'])

  await button('What did I miss? (last 5 min)').click()
  expect(asked.at(-1)).toMatchObject({ question: 'What did I miss? (last 5 min)', history: [], catchUp: true })
  await button('Stop answering').click()
  await button('Delete question').first().click()
  expect(fakeDesktop.callsOf(meetingChat.deleteMessage)).toMatchObject([[expect.any(String), 'old']])
  expect(asked[2]?.history.map(({ text }) => text)).toEqual(['Zero', 'One'])
})

test('cited moments are links, and markup and pictures are only text', async () => {
  const [onTimestampClick, onInsertToNotes] = [vi.fn(), vi.fn()]
  const { answer, type } = await setUp({ onTimestampClick, onInsertToNotes })
  await type('When?{Enter}')
  await answer({ text: '- **At [12:41]** and [~1:02:03], not 3:15 <img src=x> ![map](https://example.com/m.png)' })
  await button('[12:41]').click()
  await button('[~1:02:03]').click()
  expect(onTimestampClick.mock.calls).toEqual([[761], [3723]])
  expect(conversation.element().querySelectorAll('img, [data-ask-timestamp]')).toHaveLength(2)
  await button('Add to notes').click()
  expect(onInsertToNotes).toHaveBeenCalledWith(expect.stringContaining('[~12:41]** and [~1:02:03]'))
})

test('only a whole rewrite replaces the notes, marked and with their pictures, and never what was typed meanwhile', async () => {
  let notes = NOTES
  const onNotesEdited = vi.fn()
  const { asked, answer, type } = await setUp({ getCurrentNotes: () => notes, onNotesEdited })
  for (const reply of [
    { outcome: 'failed', text: '## Bud' },
    { text: ' ' },
    { text: 'I cannot.' },
    { outcome: 'notice', text: 'No' },
  ] as const) {
    await button('Make this more concise').click()
    await answer(reply)
  }
  await button('Make this more concise').click()
  notes += '\n\nMore'
  await answer({ text: '## Budget' })
  expect(onNotesEdited).not.toHaveBeenCalled()

  await type('Shorten my notes{Enter}')
  expect(asked.at(-1)).toMatchObject({ mode: 'edit', question: expect.stringContaining('sentence\n\n[screenshot]') })
  await answer({ text: '```markdown\n## Budget\n\nShort\n```' })
  expect(onNotesEdited.mock.calls).toEqual([[`## Budget\n\n${ai(`Short\n\n${PICTURE}`)}`]])
})

test.each([
  ['a list', 'Shorten my notes to two points', '- Oak\n- Friday'],
  ['a translation', 'Translate my notes to Chinese', '木匠下周五带着橡木过来，然后安装楼梯，价格大约两千欧元。'],
])('a rewrite may be much shorter than the notes: %s', async (_name, instruction, rewritten) => {
  const notes = `The carpenter comes next Friday with the oak, and then he installs the stairs, which cost about 2,000 euros.`
  const onNotesEdited = vi.fn()
  const { answer, type } = await setUp({ getCurrentNotes: () => notes, onNotesEdited })
  await type(`${instruction}{Enter}`)
  await answer({ text: rewritten })
  expect(onNotesEdited.mock.calls).toEqual([[ai(rewritten)]])
})

test('"Make it shorter" after an answer means that answer, not the notes', async () => {
  const { asked, answer, type } = await setUp({ getCurrentNotes: () => NOTES, onNotesEdited: vi.fn() })
  await button('Write a follow-up e-mail').click()
  await answer({ text: 'Dear all' })
  for (const text of ['Make it shorter', 'Shorten my notes', 'Make it shorter']) {
    await type(`${text}{Enter}`)
    await answer({ text: 'Short' })
  }
  expect(asked.map(({ mode }) => mode)).toEqual(['chat', 'chat', 'edit', 'edit'])
})

test('a command is chosen by keyboard, and Escape closes the menu', async () => {
  const { asked, type } = await setUp()
  await type('/')
  await expect.element(page.getByRole('option')).toHaveLength(6)
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('listbox')).not.toBeInTheDocument()
  await userEvent.keyboard('list{ArrowUp}{Enter}')
  await expect.element(conversation).toHaveTextContent('List the decisions')
  expect(asked).toMatchObject([{ question: expect.stringContaining('with the reason') }])
  await expect.element(box).toHaveValue('')
})

test.each([
  { given: { says: [] }, reason: 'There are no words to ask about yet.' },
  { given: { isKeptHere: true }, reason: 'On-device AI answers when the recording ends.' },
  { given: { isKeptHere: true, status: 'completed', models: [] }, reason: 'This computer has no language model yet.' },
  { given: { isKeptHere: true, status: 'completed' }, reason: null },
] as const)('no question is offered that would be refused: $reason', async ({ given, reason }) => {
  const { says = ['We ship on Friday.'], status = 'recording', models, isKeptHere } = { models: undefined, ...given }
  const { say } = await fakeMeetingAi({ isKeptHere })
  if (models) fakeLocalMode({ ready: models })
  say('A', ...says)
  useMeetingStore.setState({ status })
  render(<AskAnythingBar />)
  const offered = page.getByRole('group', { name: 'Suggested questions' })
  if (!reason) {
    await expect.element(offered).toBeVisible()
    return
  }
  await expect.element(page.getByText(reason)).toBeVisible()
  expect(offered.elements()).toEqual([])
  await userEvent.type(box, '/')
  expect(page.getByRole('option').elements()).toEqual([])
})

test('a question of the palette is asked once, or put into the box while an answer runs', async () => {
  const { asked } = await setUp()
  await expect.poll(() => dispatchPaletteAsk('One')).toBe(true)
  await expect.element(box).toHaveFocus()
  dispatchPaletteAsk('Two')
  await expect.element(box).toHaveValue('Two')
  expect(asked).toMatchObject([{ question: 'One' }])
})
