import { useMeetingSession } from '@renderer/meeting/session/session-store'
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { render } from '@test/pages/render'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { LiveTranscript } from './LiveTranscript'
import { LiveTranscriptFeed } from './LiveTranscriptFeed'
import { DOUBLE_CLICK_MS } from './use-turn-events'

const meeting = useMeetingStore.getState
afterEach(() => meeting().reset())

function turn(turnOrder: number, text: string, speaker?: string, second = turnOrder): TranscriptTurn {
  return { turnOrder, text, speaker, startMs: second * 1000, endMs: second * 1000 + 600, isFinal: true }
}

const ONE_SPEAKER = [turn(1, 'Which one?', 'A', 15), turn(2, 'The Mac.', 'A', 18), turn(3, 'It is faster.', 'A', 19)]

const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)]
const texts = (selector: string) => all(selector).map((element) => element.textContent)
const turnNamed = (text: string) => page.getByRole('button', { name: text })

function show(turns: TranscriptTurn[]) {
  const added: string[] = []
  useMeetingStore.setState({ transcriptTurns: turns })
  render(
    <div className="flex flex-col" style={{ height: 320 }}>
      <LiveTranscript onAddToNotes={({ text }) => added.push(text)} />
    </div>,
  )
  return added
}

test('listens, then draws a speaker’s turns as one text in which each turn has its own name', async () => {
  useMeetingStore.setState({ status: 'recording' })
  show([])
  await expect.element(page.getByRole('status')).toHaveTextContent('Listening...')

  useMeetingStore.setState({
    transcriptTurns: [...ONE_SPEAKER, turn(4, 'No.', 'B', 20), turn(5, 'Hm.', undefined, 21)],
  })
  await expect.poll(() => texts('[data-block-text]')).toEqual(['Which one? The Mac. It is faster.', 'No.', 'Hm.'])
  expect(texts('[data-block-header]')).toEqual(['0:15', 'Speaker A', '0:20', 'Speaker B', '0:21'])
  await expect.element(turnNamed('Speaker A, 0:18: The Mac.')).toHaveAttribute('title', '0:18')
  await expect.element(page.getByText('5 utterances')).toBeVisible()
})

test('a stretch that the engine had no time for follows after the recording', async () => {
  const added = show([turn(1, '[12 seconds could not be transcribed]'), turn(2, 'Agreed.')])
  await expect
    .poll(() => texts('[data-utterance]'))
    .toEqual(['[The words of 12 seconds follow after the recording]', 'Agreed.'])
  all('[data-utterance]')[0]?.focus()
  await userEvent.keyboard('{Enter}{ArrowDown}{Enter}')
  expect(added).toEqual(['Agreed.'])
})

test('a click, Enter and Space add a turn to the notes; a gap and a double click do not', async () => {
  const added = show(ONE_SPEAKER)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const click = (element: Element | undefined, ...details: number[]) => {
    for (const detail of details) element?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
    vi.advanceTimersByTime(DOUBLE_CLICK_MS)
  }
  click(all('[data-utterance]')[2], 1)
  click(all('[data-block-header]')[0], 1)
  click(all('[data-block-text]')[0], 1)
  click(all('[data-utterance]')[1], 1, 2)
  expect(added.splice(0)).toEqual(['It is faster.', 'Which one?'])

  all('[data-utterance]')[0]?.focus()
  await userEvent.keyboard('{ArrowDown}{Enter}{ArrowDown} ')
  expect(added).toEqual(['The Mac.', 'It is faster.'])
})

test('a correction keeps the words that were said meanwhile, and Escape changes nothing', async () => {
  show(ONE_SPEAKER)
  await turnNamed('It is faster.').dblClick()
  await page.getByRole('textbox').fill('It is slower.')
  meeting().updateTranscriptTurnByTurnOrder(turn(3, 'It is faster. By far.', 'A', 19))
  meeting().updateCapture({ partialTranscript: 'And', partialTailTurnOrder: 3 })
  await expect.poll(() => texts('[data-partial]')).toEqual(['And'])
  await userEvent.keyboard('{Enter}')
  await expect.element(turnNamed('It is slower. By far.')).toHaveFocus()

  await userEvent.keyboard('{F2}nonsense{Escape}')
  expect(meeting().transcriptTurns[2]?.text).toBe('It is slower. By far.')
})

test('a correction that is being typed is kept when its line goes to another speaker, and at Stop', async () => {
  show(ONE_SPEAKER)
  await turnNamed('It is faster.').dblClick()
  await page.getByRole('textbox').fill('It is slower.')
  meeting().updateTranscriptTurnByTurnOrder(turn(3, 'It is faster.', 'B', 19))
  await expect.element(turnNamed('Speaker B, 0:19: It is slower.')).toBeVisible()

  await turnNamed('Which one?').dblClick()
  await page.getByRole('textbox').fill('This one?')
  onTestFinished(() => useMeetingSession.setState({ stoppedAt: null }))
  useMeetingSession.setState({ stoppedAt: 1 })
  await expect.poll(() => meeting().transcriptTurns[0]?.text).toBe('This one?')
})

test('names a speaker, gives one turn its own, copies it, and takes that name back', async () => {
  const copied = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  show(ONE_SPEAKER)
  await page.getByTitle('Rename Speaker A').click()
  await page.getByPlaceholder('Name').fill('Mara')
  await userEvent.keyboard('{Enter}')
  expect(meeting().speakerNames).toEqual({ A: 'Mara' })

  await turnNamed('The Mac.').click({ button: 'right' })
  await page.getByRole('menuitem', { name: "Edit this one turn's speaker" }).click()
  await expect.element(page.getByPlaceholder('This turn only')).toHaveFocus()
  expect(all('[data-block-text]')).toHaveLength(3)
  await userEvent.keyboard('Aiko{Enter}')

  await turnNamed('Aiko, 0:18').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Copy' }).click()
  await expect.poll(() => copied.mock.calls).toEqual([['[00:00:18] Aiko: The Mac.']])

  await page.getByLabelText('Remove the name from this turn').click()
  await expect.poll(() => all('[data-block-text]').length).toBe(1)
})

test('a misheard word under the pointer goes to the dictionary', async () => {
  show(ONE_SPEAKER)
  await turnNamed('The Mac.').click({ button: 'right', position: { x: 3, y: 8 } })
  await page.getByRole('menuitem', { name: 'Add to dictionary' }).click()
  await expect.element(page.getByRole('textbox', { name: 'How it is written' })).toHaveValue('The')
})

test('tentative words end the turn that they continue, and stand apart when that is unknown', async () => {
  show([turn(4, 'Sales in the')])
  const [paragraph] = all('[data-block-text]')
  meeting().updateCapture({ partialTranscript: 'the last quarter were', partialTailTurnOrder: 4 })
  await expect.poll(() => texts('[data-partial-tail]')).toEqual([' last quarter were'])

  useMeetingStore.setState({ transcriptTurns: [turn(4, 'Sales in the last quarter')], partialTranscript: 'rose' })
  await expect.poll(() => paragraph?.textContent).toBe('Sales in the last quarter rose')

  meeting().updateCapture({ partialTailTurnOrder: 99 })
  await expect.poll(() => [texts('[data-partial]'), texts('[data-partial-tail]')]).toEqual([['rose'], []])
})

test('a provisional row is inert and not counted, and becomes its turn in place', async () => {
  const first = turn(1, 'Hello.', 'A')
  show([first])
  meeting().updateCapture({ partialTranscript: 'And then we', partialLineId: 'line-2', partialStartMs: 33_600 })
  await expect.poll(() => texts('[data-utterance]')).toEqual(['Hello.', 'And then we'])
  const row = all('[data-utterance]')[1]
  expect([row?.role, all('[data-provisional-speaker-slot]').length]).toEqual([null, 1])
  expect(texts('[data-block-header]').at(-1)).toBe('0:33')
  await expect.element(page.getByText('1 utterance')).toBeVisible()

  useMeetingStore.setState({
    transcriptTurns: [first, { ...turn(2, 'And then we left.', 'B', 33.6), lineId: 'line-2' }],
    partialTranscript: 'Yes',
  })
  await expect.poll(() => row?.ariaLabel).toBe('Speaker B, 0:33: And then we left.')
  expect([row?.isConnected, texts('[data-partial]')]).toEqual([true, ['Yes']])
})

test('follows the newest words, but not while the person reads further up', async () => {
  show(Array.from({ length: 30 }, (_, order) => turn(order, `Line ${order}`)))
  const list = page.getByRole('region').element()
  const distanceToEnd = () => list.scrollHeight - list.scrollTop - list.clientHeight
  meeting().appendTranscriptTurn(turn(30, 'Newer'))
  await expect.element(page.getByText('Newer')).toBeInViewport()

  list.scrollTop = 0
  await expect.element(page.getByText('Back to the latest')).toBeVisible()
  meeting().appendTranscriptTurn(turn(31, 'Newest'))
  await expect.element(page.getByText('Newest')).toBeInTheDocument()
  expect(list.scrollTop).toBe(0)
  await page.getByText('Back to the latest').click()
  await expect.poll(distanceToEnd).toBeLessThan(1)
})

test('among 2,000 turns a new word, a new turn and a correction each redraw only their own block', () => {
  const drawn = new Set<number>()
  const watchedTurn = (order: number): TranscriptTurn => ({
    ...turn(order, '', order % 2 ? 'A' : 'B'),
    get text() {
      drawn.add(order)
      return `Line ${order}`
    },
  })
  const feed = (turns: TranscriptTurn[], partialText = '') => (
    <LiveTranscriptFeed
      turns={turns}
      speakerNames={{}}
      partialText={partialText}
      partialTailTurnOrder={1999}
      onTurnClick={() => {}}
      onEditTurn={() => {}}
      onSetSpeakerOverride={() => {}}
      onRenameSpeaker={() => {}}
    />
  )
  const turns = Array.from({ length: 2000 }, (_, order) => watchedTurn(order))
  const { rerender } = render(feed(turns))
  const drawnBy = (...next: Parameters<typeof feed>) => {
    drawn.clear()
    rerender(feed(...next))
    return [...drawn]
  }

  expect(drawnBy([...turns])).toEqual([])
  expect(drawnBy([...turns, watchedTurn(2000)])).toEqual([2000])
  expect(drawnBy(turns.with(7, watchedTurn(7)))).toEqual([7])
  drawnBy(turns)
  expect(drawnBy(turns, 'and then')).toEqual([1999])
})
