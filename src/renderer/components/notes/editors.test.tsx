/*
 * Drives both notes editors in a browser with typed keys and with clipboard and drop events made
 * by script, and checks the result mostly as the Markdown that the editor's handle gives back.
 * `fakeDesktop` answers in place of the main process, and its recorded calls show what was saved.
 * `openOwnNotes` and `openEnhancedNotes` render an editor and wait for the handle that `onReady`
 * delivers, so a test has to await them before it types. The meeting clock is shared state in
 * `useMeetingStore`: `setClock` writes it, and `openOwnNotes` has it reset when the test is over.
 */
import { notes as notesBridge } from '@bridge/namespaces/notes'
import { getT, loadUiLanguage, previewUiLanguage } from '@renderer/lib/i18n'
import { catchEarlyNotes } from '@renderer/meeting/state/early-notes'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { awaitPictures, getMeetingNotes, setMeetingNotes } from '@renderer/meeting/state/notes'
import { deferred } from '@shared/deferred'
import { parseNoteLineTimes } from '@shared/notes/line-times'
import { STORED_PICTURES } from '@shared/notes/pictures'
import { fakeDesktop } from '@test/pages/fake-desktop'
import { render } from '@test/pages/render'
import { describe, expect, type Mock, onTestFinished, test, vi } from 'vitest'
import { cdp, page, userEvent } from 'vitest/browser'
import type { EnhancedNotesEditorProps, MeetingNotesEditorProps, NotesEditorHandle } from './contract'
import { EnhancedNotesEditor, loadEditors, MeetingNotesEditor } from './editors'
import { notesWords } from './words'

// On a busy machine that takes longer than a test may.
await loadEditors()

/**
 * The part after the comma is 12 characters long, the size that the test about stored pictures
 * expects for a screenshot.
 */
const PNG = 'data:image/png;base64,iVBORw0KGgo='
/**
 * Tests compare text built with this to the whole of `getMarkdown()`, so the line breaks inside
 * must be the ones that the editor writes.
 */
const ai = (text: string) => `<!--ai-start-->\n${text}\n<!--ai-end-->`

/**
 * Finds the box of either editor, but by its English name. After a change of language it has to be
 * looked up by the translated one.
 */
const textbox = () => page.getByRole('textbox', { name: /^(My|Enhanced) notes$/ })
const textsOf = (selector: string) => [...document.querySelectorAll(selector)].map(({ textContent }) => textContent)
/**
 * In the order of the lines on the page, which need not be the order of the times.
 */
const lineTimes = () => [...document.querySelectorAll<HTMLElement>('.note-line-time')].map((line) => line.dataset.label)
/**
 * In seconds: 60 shows as 1:00 and is saved as 60,000 milliseconds.
 */
const setClock = (duration: number) => useMeetingStore.setState({ status: 'recording', duration })

/**
 * `waitUntil` asks again until it gets something truthy, so neither a missing call nor a null from
 * `onReady` ends the wait.
 */
function handleOf(onReady: Mock): Promise<NotesEditorHandle> {
  return vi.waitUntil(() => onReady.mock.lastCall?.[0], { timeout: 50_000 })
}

async function openOwnNotes(
  props: Partial<MeetingNotesEditorProps> = {},
  storedTimes: string | null | Promise<null> = null,
) {
  // Registered before anything is rendered, so that the clock goes back to its start even when the
  // test fails halfway.
  onTestFinished(() => useMeetingStore.setState(useMeetingStore.getInitialState()))
  fakeDesktop.handle(notesBridge.save, () => ({ saved: true as const }))
  // `storedTimes` may be a promise, which holds back the answer to `load` until the test resolves
  // it. A test that wants other answers sets its own handler after this function has returned.
  fakeDesktop.handle(notesBridge.load, async () => ({ line_times_json: await storedTimes }) as never)
  const onReady = vi.fn()
  const { unmount } = render(
    <div style={{ display: 'flex', height: 300 }}>
      <MeetingNotesEditor
        className="flex-1"
        initialContent=""
        meetingSessionId={crypto.randomUUID()}
        lineTimesOn
        onReady={onReady}
        {...props}
      />
    </div>,
  )
  const notes = await handleOf(onReady)
  // Keys go to whatever has the focus, so the first letters could be lost without this wait.
  await expect.element(textbox()).toHaveFocus()
  return { notes, unmount }
}

async function openEnhancedNotes(props: EnhancedNotesEditorProps) {
  const onReady = vi.fn()
  // `content` comes after the spread, so that `setContent` wins over the content of `props` while
  // the other props stay as they were.
  const editor = (content: string) => <EnhancedNotesEditor onReady={onReady} {...props} content={content} />
  const { rerender } = render(editor(props.content))
  return { notes: await handleOf(onReady), setContent: (content: string) => rerender(editor(content)) }
}

/** Selects the first occurrence of a word, or puts the cursor after its first letter. */
function select(word: string, { isCursor = false } = {}) {
  const editor = textbox().element() as HTMLElement
  const texts = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT)
  // The condition does all the work: it moves from text node to text node until one contains the
  // word. A word that is split by formatting is not found, since each node is looked at alone.
  while (texts.nextNode() && !texts.currentNode.textContent?.includes(word));
  const node = texts.currentNode
  const start = node.textContent?.indexOf(word) ?? 0
  editor.focus()
  // For a cursor both ends are the same. In `mine` they lie after the `m`, so a typed `x` gives
  // `mxine`.
  getSelection()?.setBaseAndExtent(node, isCursor ? start + 1 : start, node, start + (isCursor ? 1 : word.length))
  // The browser sends its own event a little later. With this one the listeners learn of the
  // selection before the test goes on.
  document.dispatchEvent(new Event('selectionchange'))
}

/**
 * Serves for pasting and for dropping. A transfer made by script stays writable, so a test can add
 * HTML or text to the files.
 */
function transferOf(...files: File[]) {
  const transfer = new DataTransfer()
  for (const file of files) transfer.items.add(file)
  return transfer
}

describe('own notes', () => {
  test('an editor that arrives late leaves the focus to whoever types elsewhere', async () => {
    const onReady = vi.fn()
    const title = <input aria-label="Title" ref={(input) => input?.focus()} />
    // This test does not use `openOwnNotes`, which waits until the notes have the focus. Here they
    // must not get it, so `load` is answered separately.
    fakeDesktop.handle(notesBridge.load, () => null)
    render([title, <MeetingNotesEditor key="notes" initialContent="" meetingSessionId="m1" onReady={onReady} />])
    await handleOf(onReady)
    await userEvent.keyboard('Budget')
    await expect.element(page.getByLabelText('Title')).toHaveValue('Budget')
  })

  // `before` is typed while no editor is on the page, and `after` once it is open. The first three
  // rows cut the same text in front of the bullet, behind its marker and inside its words, and all
  // must end in the same Markdown.
  test.each([
    ['Deck{Enter}', '- oak tree', 'Deck\n\n- oak tree'],
    ['Deck{Enter}- ', 'oak tree', 'Deck\n\n- oak tree'],
    ['Deck{Enter}- oak ', 'tree', 'Deck\n\n- oak tree'],
    ['- oak{Enter}', 'ash', '- oak\n- ash'],
  ])('an editor that opens after “%s” goes on with “%s”', async (before, after, expected) => {
    // Has to come before the first key, as there is no editor yet that could take it.
    catchEarlyNotes()
    await userEvent.keyboard(before)
    const { notes } = await openOwnNotes()
    await userEvent.keyboard(after)
    expect(notes.getMarkdown()).toBe(expected)
  })

  test('an open editor follows a change of language, and the person writes on', async () => {
    await openOwnNotes()
    await loadUiLanguage('de')
    onTestFinished(() => previewUiLanguage(null))
    previewUiLanguage('de')
    const { lang, t } = getT(notesWords)
    // Without this check the comparisons below could hold in English too, because they take their
    // words from the same `t`.
    expect(lang).toBe('de')
    const editor = page.getByRole('textbox', { name: t('notesOwn') })
    await expect.element(editor).toHaveFocus()
    await expect.poll(() => editor.element().querySelector('p')?.dataset.placeholder).toBe(t('notesPlaceholder'))
    await userEvent.keyboard('Hallo')
    await expect.element(editor).toHaveTextContent('Hallo')
  })

  test('a quit waits until what was typed last is stored', async () => {
    await openOwnNotes({ meetingSessionId: 'm1' })
    await userEvent.keyboard('Budget')
    const saving: Promise<unknown>[] = []
    // `dispatchEvent` returns after the listeners have run, so the promise of the save is in
    // `saving` before `Promise.all` reads it.
    dispatchEvent(new CustomEvent('quitting', { detail: saving }))
    await Promise.all(saving)
    expect(fakeDesktop.callsOf(notesBridge.save).at(-1)?.slice(0, 2)).toEqual(['m1', 'Budget'])
  })

  test('each line keeps the time at which it was started, and closing saves it all', async () => {
    const { unmount } = await openOwnNotes({ meetingSessionId: 'm1' })
    setClock(60)
    await userEvent.keyboard('##agenda {Enter}- Deck')
    setClock(1300)
    // `{Home}{Enter}` pushes the line begun at 1300 seconds down and leaves an empty bullet above
    // it, to which `{ArrowUp}` goes. What is typed there at 3725 seconds gets its own time,
    // 1:02:05, while the line below keeps 21:40. " done " leaves `Deck` at 1:00, the time at which
    // it was started.
    await userEvent.keyboard(' done {Enter}teh paint{Home}{Enter}{ArrowUp}')
    setClock(3725)
    await userEvent.keyboard('Budget')
    // Three times for four lines: the heading has none.
    expect(lineTimes()).toEqual(['1:00', '1:02:05', '21:40'])

    unmount()
    // `unmount` does not wait for the save that it sets off, so the test has to.
    await expect.poll(() => fakeDesktop.callsOf(notesBridge.save).at(-1)?.[1]).toContain('Budget')
    const [key, markdown, times] = fakeDesktop.callsOf(notesBridge.save).at(-1) ?? []
    expect([key, markdown]).toEqual(['m1', '## Agenda\n\n- Deck done\n- Budget\n- the paint'])
    expect(parseNoteLineTimes(times).map(({ t }) => t)).toEqual([60_000, 3_725_000, 1_300_000])
  })

  test('a line that was saved before the stored times were read is saved again with its time', async () => {
    // Keeps `load` unanswered until the first save has gone out. The second save must then follow
    // without another key.
    const storedTimes = deferred<null>()
    await openOwnNotes({}, storedTimes.promise)
    setClock(60)
    await userEvent.keyboard('Budget')
    const saves = () => fakeDesktop.callsOf(notesBridge.save)
    await expect.poll(saves).toHaveLength(1)
    storedTimes.resolve(null)
    await expect.poll(() => parseNoteLineTimes(saves().at(-1)?.[2])).toMatchObject([{ text: 'Budget', t: 60_000 }])
  })

  test('Tab only passes through the notes, until the person writes: then it indents a list', async () => {
    const { notes } = await openOwnNotes({ initialContent: '- Deck\n- Paint' })
    await userEvent.keyboard('{ArrowUp}{End}')
    // A focus that no key follows counts as passing through, so the Tab after it must leave the
    // list as it is.
    textbox().element().dispatchEvent(new FocusEvent('focus'))
    await userEvent.tab()
    expect(notes.getMarkdown()).toBe('- Deck\n- Paint')
    notes.focus()
    // The first Tab puts `Paint` under `Deck`. The second finds no deeper level to go to, and the
    // `?` shows that the cursor has not left the line.
    await userEvent.keyboard('!{Tab}{Tab}?')
    expect(notes.getMarkdown()).toBe('- Deck\n  - Paint!?')
    // Step by step: out of the inner list, out of the outer one, and then nothing. The full stop
    // shows that even the third did not take the focus away, which needs the Escape below.
    await userEvent.keyboard('{Shift>}{Tab}{Tab}{Tab}{/Shift}.')
    await userEvent.keyboard('{Escape}{Tab}')
    await expect.element(textbox()).not.toHaveFocus()
    expect(notes.getMarkdown()).toBe('- Deck\n\nPaint!?.')
  })

  // `[[` types a single bracket, because `userEvent` reads one alone as the start of a key code.
  // In the last row each empty line between two others adds two line breaks, so `a{Enter}{Enter}b`
  // becomes `a`, four breaks and `b`. Of the three Enters after `c`, the first makes a bullet, the
  // second turns it into a plain line and the third adds the line for `d`. The empty line at the
  // very end is not in the Markdown.
  test.each([
    ['a sum is no emphasis', '2 * 3 * 4 is *24*', '2 * 3 * 4 is *24*'],
    ['a heading goes on after its first word', '##action items{Enter}#42 is fixed', '## Action items\n\n#42 is fixed'],
    ['bullets and numbers typed in full', '- a{Enter}- b{Enter}{Enter}1. c{Enter}2. d', '- a\n- b\n\n1. c\n2. d'],
    ['tasks typed in full', '- [[ ] a{Enter}- [[x] b{Enter}{Tab}- c', '- [ ] a\n- [x] b\n  - [ ] c'],
    ['a heading that ends a list', '- a{Enter}## b{Enter}c', '- a\n\n## b\n\nc'],
    ['one task among bullets', '- a{Enter}b{Enter}[[ ] c', '- a\n- b\n\n- [ ] c'],
    ['Tab between words', 'Aiko{Tab}2 days', 'Aiko\t2 days'],
    ['Undo takes back one line, however fast it was typed', 'a{Enter}b{Enter}c{Control>}z{/Control}', 'a\n\nb'],
    ['empty lines', 'a{Enter}{Enter}b{Enter}- c{Enter}{Enter}{Enter}d{Enter}', 'a\n\n\n\nb\n\n- c\n\n\n\nd'],
  ])('typing: %s', async (_name, keys, expected) => {
    const { notes } = await openOwnNotes()
    await userEvent.keyboard(keys)
    expect(notes.getMarkdown()).toBe(expected)
    // They are the same when the person comes back to the page.
    notes.setMarkdown(expected)
    expect(notes.getMarkdown()).toBe(expected)
  })

  test('notes that are copied as plain text keep their bullets, and a part of a line is only its words', async () => {
    await openOwnNotes({ initialContent: `Deck\n\n- a *b*\n  - c\n\n![](${PNG})\n\n1\\. d` })
    // The editor fills a transfer that belongs to the event, so the clipboard of the system plays
    // no part.
    const copy = () => {
      const clipboardData = new DataTransfer()
      textbox()
        .element()
        .dispatchEvent(new ClipboardEvent('copy', { clipboardData, cancelable: true }))
      return clipboardData.getData('text/plain')
    }
    await userEvent.keyboard('{Control>}a{/Control}')
    // The picture leaves no trace in plain text. The asterisks go as well, and so does the
    // backslash, which only Markdown needs to keep `1.` from starting a list.
    expect(copy()).toBe('Deck\n\n- a b\n  - c\n\n1. d')
    select('c')
    // Asked repeatedly, as the editor may hear of the new selection a moment later.
    await expect.poll(copy).toBe('c')
  })

  test('a letter typed on a selected picture goes below it', async () => {
    const { notes } = await openOwnNotes({ initialContent: `![](${PNG})` })
    // Backspace below a picture selects it and deletes nothing yet. The next line waits for that,
    // since a letter typed earlier would test something else.
    await userEvent.keyboard('{Backspace}')
    await expect.poll(() => document.querySelector('.ProseMirror-selectednode')).not.toBeNull()
    // Two letters, because the second also shows that the cursor stays in the new line.
    await userEvent.keyboard('ab')
    expect(notes.getMarkdown()).toBe(`![](${PNG})\n\nab`)
  })

  test('stored times come back, also for a line that was deleted and restored', async () => {
    // The stored text ends in a space that the line in the notes does not have, and the time must
    // find its line all the same.
    await openOwnNotes({ initialContent: 'one\n\ntwo' }, '{"v":1,"lines":[{"text":"two ","t":5000}]}')
    await expect.poll(() => lineTimes()).toEqual(['0:05'])
    // A line that was given a new time on its return would show 1:30 here.
    setClock(90)
    await userEvent.keyboard('{Control>}a{/Control}{Backspace}{Control>}z{/Control}')
    expect(lineTimes().at(-1)).toBe('0:05')
  })

  test('whoever comes back types on where they were, in a line that keeps its time', async () => {
    // Both openings need the same id. By default `openOwnNotes` makes up a new one each time.
    const meetingSessionId = 'left'
    const { notes, unmount } = await openOwnNotes({ meetingSessionId })
    setClock(60)
    await userEvent.keyboard('Call Robin{Enter}Larch{ArrowUp}{End}')
    const initialContent = notes.getMarkdown()
    unmount()
    // `load` again answers without any times, so the 1:00 of both lines has to come from what the
    // page itself kept for this meeting. The place of the cursor does too: it was left at the end
    // of the first line, where the `!` must appear.
    await openOwnNotes({ meetingSessionId, initialContent })
    setClock(90)
    await userEvent.keyboard('!')
    expect([textsOf('.note-line-time'), lineTimes()]).toEqual([
      ['Call Robin!', 'Larch'],
      ['1:00', '1:00'],
    ])
  })

  test('in long notes the lines in view have their times, wherever they are scrolled to', async () => {
    const lines = Array.from({ length: 400 }, (_, index) => ({ text: `line ${index}`, t: index * 1000 }))
    // Half plain lines and half bullets, so that scrolling passes through both kinds.
    const initialContent = lines.map(({ text }, index) => (index < 200 ? text : `- ${text}`)).join('\n\n')
    await openOwnNotes({ initialContent }, JSON.stringify({ v: 1, lines }))
    // Gives false while no line is in view. That is not the empty list which the poll waits for,
    // so an empty page cannot pass.
    const untimedInView = () => {
      const { top, bottom } = document.querySelector('.notes-surface')?.getBoundingClientRect() ?? new DOMRect()
      const inView = [...document.querySelectorAll<HTMLElement>('.tiptap p')].filter((line) => {
        const box = line.getBoundingClientRect()
        // A line that is cut off at the edge counts as in view.
        return box.bottom > top && box.top < bottom
      })
      return (
        inView.length > 0 &&
        inView.filter((line) => line.textContent && !line.dataset.label).map(({ textContent }) => textContent)
      )
    }
    for (const place of [0, 0.4, 0.9, 1]) {
      const surface = document.querySelector('.notes-surface')
      surface?.scrollTo(0, place * surface.scrollHeight)
      await expect.poll(untimedInView).toEqual([])
    }
    // Of 400 lines fewer than 100 carry a label, so a time is drawn near the view and not for the
    // whole document.
    expect(lineTimes().length).toBeLessThan(100)
  })

  test('a cursor that a key moves far up in long notes stays there, although times appear meanwhile', async () => {
    const lines = Array.from({ length: 200 }, (_, index) => ({ text: `line ${index}`, t: 1000 }))
    const initialContent = lines.map(({ text }) => text).join('\n\n')
    const { notes } = await openOwnNotes({ initialContent }, JSON.stringify({ v: 1, lines }))
    await expect.poll(() => lineTimes().length).toBeGreaterThan(0)
    // As the browser does it: the editor hears of the scrolling first, and of the moved cursor later.
    const surface = document.querySelector('.notes-surface')
    // The browser reports scrolling later, with the next frame. The event sent by hand makes the
    // editor react at once, which fixes the order of the steps below.
    const scrollTo = (top: number) => {
      surface?.scrollTo(0, top)
      surface?.dispatchEvent(new Event('scroll'))
    }
    scrollTo(surface?.scrollHeight ?? 0)
    // Not to the very start: for a moment after the focus, that counts as the browser's doing.
    getSelection()?.collapse(document.querySelector('.tiptap > :nth-child(2)'), 0)
    scrollTo(0)
    await userEvent.keyboard('The ')
    expect(notes.getMarkdown()).toContain('\nThe line 1\n')
  })

  test('a word composed on an empty line is written once, although its time appears meanwhile', async () => {
    const { notes } = await openOwnNotes()
    setClock(7)
    // Four stages of one word, each of which replaces the one before, as an input method does it.
    // `insertText` then ends the composition, and nothing but its text may remain.
    for (const text of ['y', 'よ', 'よs', 'よさん']) {
      await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    }
    await cdp().send('Input.insertText', { text: '予算' })
    await expect.poll(() => notes.getMarkdown()).toBe('予算')
    expect(lineTimes()).toEqual(['0:07'])
  })

  test('a failed save is shown until a later one succeeds', async () => {
    const { notes } = await openOwnNotes()
    fakeDesktop.handle(notesBridge.save, () => Promise.reject(new Error('disk full')))
    await userEvent.keyboard('a')
    // The flush resolves although the save was rejected. The failure shows in the alert and not as
    // an error here.
    await notes.flush()
    await expect.element(page.getByRole('alert')).toHaveTextContent('not saved yet')
    fakeDesktop.handle(notesBridge.save, () => ({ saved: true as const }))
    // Nothing was typed since the failure, so the flush has to try again with what is still
    // unsaved.
    await notes.flush()
    await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  })

  test('a pasted picture and the first picture of a drop go in at the cursor', async () => {
    const { notes } = await openOwnNotes({ initialContent: 'a' })
    const picture = new File([await (await fetch(PNG)).blob()], 'a.png', { type: 'image/png' })
    const editor = textbox().element()
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData: transferOf(picture), cancelable: true }))
    await expect.poll(() => notes.getMarkdown()).toBe(`a\n\n![](${PNG})`)

    await userEvent.keyboard('b')
    const { x, y } = editor.getBoundingClientRect()
    // The PDF comes first in the drop, so the picture has to be picked by its type and not by its
    // place.
    const dataTransfer = transferOf(new File(['%PDF'], 'a.pdf', { type: 'application/pdf' }), picture)
    // The point lies near the top of the text, beside `a`. Still the picture must go below `b`,
    // where the cursor is.
    editor.dispatchEvent(new DragEvent('drop', { dataTransfer, clientX: x + 90, clientY: y + 9, cancelable: true }))
    await expect.poll(() => notes.getMarkdown()).toBe(`a\n\n![](${PNG})\n\nb\n\n![](${PNG})`)
  })

  test('a picture that comes while the person types on goes below the line, and the cursor stays', async () => {
    const { notes } = await openOwnNotes()
    await userEvent.keyboard('the bud')
    // Taken between two letters: the `g` is typed after the picture was asked for. So
    // `insertImage` must not split `budget`, and `et` still lands in the word.
    const askedAt = performance.now()
    await userEvent.keyboard('g')
    notes.insertImage({ src: PNG }, { askedAt })
    await userEvent.keyboard('et')
    expect(notes.getMarkdown()).toBe(`the budget\n\n![](${PNG})`)
  })

  test('of two pictures that were asked for at once, the writing goes on below the second', async () => {
    const { notes } = await openOwnNotes()
    // No key follows this moment, unlike in the test before, so the cursor moves on below the
    // pictures. Both share one `askedAt`, and the first to arrive must not make the second count
    // as late.
    const askedAt = performance.now()
    for (const title of ['screenshot-1s', 'screenshot-2s']) notes.insertImage({ src: PNG, title }, { askedAt })
    await userEvent.keyboard('a')
    expect(notes.getMarkdown()).toBe(`![](${PNG} "screenshot-1s")\n\n![](${PNG} "screenshot-2s")\n\na`)
  })

  test('a copied picture goes in, although other programs send HTML along that holds only its address', async () => {
    const { notes } = await openOwnNotes({ initialContent: 'a' })
    const clipboardData = transferOf(new File([await (await fetch(PNG)).blob()], 'a.png', { type: 'image/png' }))
    // Neither the address nor the `alt` text of this HTML may turn up in the notes. The file goes
    // in instead.
    clipboardData.setData('text/html', '<style>p {}</style><img src="https://example.com/a.png" alt="plan">')
    textbox()
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
    await expect.poll(() => notes.getMarkdown()).toBe(`a\n\n![](${PNG})`)
  })

  test('Paste in the menu takes formatted words and pictures, as the keys do', async () => {
    const { notes } = await openOwnNotes()
    const clipboard = vi.spyOn(navigator.clipboard, 'read')
    onTestFinished(() => clipboard.mockRestore())
    const pasteByMenu = async (type: string, content: string | Blob) => {
      clipboard.mockResolvedValue([new ClipboardItem({ [type]: content })])
      await textbox().click({ button: 'right' })
      // The lookahead leaves out items such as "Paste as Markdown", with which the name would fit
      // more than one.
      await page.getByRole('menuitem', { name: /^Paste(?! as)/ }).click()
    }
    await pasteByMenu('text/html', '<ul><li><b>larch</b></li></ul>')
    await expect.poll(() => notes.getMarkdown()).toBe('- **larch**')
    await pasteByMenu('image/png', await (await fetch(PNG)).blob())
    await expect.poll(() => notes.getMarkdown()).toContain(`![](${PNG})`)
  })

  test('a picture is stored before it is in the text, which then only says where it is', async () => {
    const stored: string[] = []
    // Taken before the spy replaces it: the mock passes all other addresses on to the real
    // `fetch`, and would call itself otherwise.
    const { fetch } = globalThis
    const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
      if (address !== `${STORED_PICTURES}pictures`) return fetch(address, options)
      const request = new Request(address, options)
      const size = (await request.arrayBuffer()).byteLength
      // `push` returns the new length of the list, so the first picture gets an address that ends
      // in 1 and the second one that ends in 2.
      return new Response(STORED_PICTURES + stored.push(`${request.headers.get('Content-Type')} ${size}`))
    })
    onTestFinished(() => network.mockRestore())
    const { notes } = await openOwnNotes({ meetingSessionId: 'pictures', initialContent: 'a' })
    const shown = () => [...document.querySelectorAll<HTMLImageElement>('.tiptap img')].map(({ src }) => src)
    const picture = new File([new Uint8Array(2_000_000)], 'a.png', { type: 'image/png' })
    textbox()
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData: transferOf(picture), cancelable: true }))
    await expect.poll(() => notes.getMarkdown()).toBe('a\n\n![](/media/note-picture/1)')
    // The text already names the stored picture while the page goes on showing the local copy, so
    // nothing has to be loaded.
    expect(shown()).toEqual([expect.stringMatching(/^blob:/)])

    // A screenshot comes inside the text, and is not loaded again when it leaves that.
    notes.insertImage({ src: PNG, title: 'screenshot-65s' })
    const both = 'a\n\n![](/media/note-picture/1)\n\n![](/media/note-picture/2 "screenshot-65s")'
    await expect.poll(() => notes.getMarkdown()).toBe(both)
    expect(shown()).toEqual([expect.stringMatching(/^blob:/), PNG])
    await notes.flush()
    expect(fakeDesktop.callsOf(notesBridge.save).at(-1)?.[1]).toBe(both)
    // The pasted file goes out as its 2,000,000 bytes. The screenshot goes out as the 12
    // characters of Base64 that it came with, and its type says so.
    expect(stored).toEqual(['image/png 2000000', 'image/png;base64 12'])
    // One Undo removes the whole screenshot. It does not bring back the embedded data, because the
    // change of `src` in `storeEmbeddedPictures` stays out of the history.
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(notes.getMarkdown()).toBe('a\n\n![](/media/note-picture/1)')
  })

  test('a picture that is still being read when the person leaves is in the notes all the same', async () => {
    const meetingSessionId = 'pasted'
    useMeetingStore.setState({ meetingSessionId })
    const { unmount } = await openOwnNotes({ meetingSessionId, onChange: setMeetingNotes })
    await userEvent.keyboard('a')
    const picture = new File([await (await fetch(PNG)).blob()], 'a.png', { type: 'image/png' })
    textbox()
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData: transferOf(picture), cancelable: true }))
    // Follows the paste at once, while the file is still being read, so the editor is gone when
    // the picture is ready. `awaitPictures` waits for what is left to do.
    unmount()
    await awaitPictures()
    expect(getMeetingNotes()).toBe(`a\n\n![](${PNG})`)
    // What was saved last and what the meeting holds in memory must be the same text.
    expect(fakeDesktop.callsOf(notesBridge.save).at(-1)?.slice(0, 2)).toEqual([meetingSessionId, getMeetingNotes()])
  })

  // After each paste a `!` is typed, so `expected` also says where the cursor ends up. `typed` is
  // what stands in the notes before. A row without `html` or `text` passes an empty string for it,
  // and `files` lets a picture come along with the HTML.
  test.each([
    {
      what: 'a web page, without its pictures',
      html: '<p><b>a</b></p><img src="https://example.com/a.png">',
      expected: '**a!**',
    },
    {
      what: 'a table of Excel, which comes with a picture of itself',
      html: '<table><tr><th>Who</th><th>Days</th></tr><tr><td><p>Aiko</p></td><td>2</td></tr></table>',
      files: [new File(['x'], 'image.png', { type: 'image/png' })],
      expected: 'Who | Days\n\nAiko | 2!',
    },
    {
      what: 'a mail that is laid out by tables',
      html: '<table><tr><td><table><tr><td><p>Hi</p><ul><li>a</li></ul></td></tr></table></td><td></td></tr></table>',
      expected: 'Hi\n\n- a!',
    },
    {
      what: 'the lists of Word',
      html: ['level1 ·', 'level2 o', 'level1 ·', 'level1 2.']
        .map((item) => item.split(' '))
        .map(([level, bullet]) => {
          // Word writes the bullet as ordinary text and marks it with `mso-list:Ignore`, so it
          // must not end up among the words of the item. It still decides the kind of list: `2.`
          // makes a numbered one, which begins at 1 in the result.
          const marker = `<![if !supportLists]><span style='mso-list:Ignore'>${bullet}<span>&nbsp; </span></span><![endif]>`
          // The paragraphs all lie side by side. The depth of an item is found in the `level1` or
          // `level2` of its style alone.
          return `<p class=MsoListParagraph style='mso-list:l0 ${level} lfo1'>${marker}${level}<o:p></o:p></p>`
        })
        .join(''),
      expected: '- level1\n  - level2\n- level1\n\n1. level1!',
    },
    {
      what: 'tasks of a web page',
      html: '<ul><li><input type="checkbox"> a</li><li><input type="checkbox" checked> b</li></ul>',
      expected: '- [ ] a\n- [x] b!',
    },
    {
      what: 'lines into a list',
      typed: '- x{Enter}',
      html: '<p>a</p><p>b</p>',
      expected: '- x\n- a\n- b!',
    },
    {
      what: 'lines with a rule between them into a list',
      typed: '- x{Enter}',
      html: '<p>a</p><hr><p>b</p>',
      expected: '- x\n- a\n\n  ***\n\n  b!',
    },
    { what: 'plain text with an empty line', typed: 'x', text: 'a\r\n\r\nb', expected: 'xa\n\n\n\nb!' },
    { what: 'plain text into a list', typed: '- x{Enter}', text: 'a\n\nb', expected: '- x\n- a\n- b!' },
    { what: 'Markdown into a list', typed: '- x{Enter}', text: '  - a\r\n    - b', expected: '- x\n- a\n  - b!' },
    {
      what: 'Markdown after words',
      typed: 'x',
      text: '- a\n- b\nNext\n- c',
      expected: 'x\n\n- a\n- b\n\nNext\n\n- c!',
    },
    { what: 'bullets of a PDF', text: '•\ta\n•\tb', expected: '- a\n- b!' },
    { what: 'a sum', text: '2 * 3 * 4', expected: '2 * 3 * 4!' },
    {
      what: 'an address over a word',
      typed: 'see a{Shift>}{ArrowLeft}{/Shift}',
      text: 'https://b.c',
      expected: 'see [a](https://b.c)!',
    },
  ])('pasting $what', async ({ typed = '', html = '', text = '', files = [], expected }) => {
    const { notes } = await openOwnNotes()
    if (typed) await userEvent.keyboard(typed)
    // Waits until the selection is what the row asks for: a selected word after `{Shift>}`, or
    // else just a cursor. A paste that came too early would go beside the word and not over it.
    await expect.poll(() => getSelection()?.isCollapsed).toBe(!typed.includes('{Shift>}'))
    const clipboardData = transferOf(...files)
    clipboardData.setData('text/html', html)
    clipboardData.setData('text/plain', text)
    textbox()
      .element()
      .dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }))
    await userEvent.keyboard('!')
    expect(notes.getMarkdown()).toBe(expected)
  })

  test("the host's changes: a scaffold reads back as it was set, and a moment leaves the cursor alone", async () => {
    const { notes } = await openOwnNotes()
    notes.setMarkdown('# Q&A\n\n# 議題')
    expect(notes.getMarkdown()).toBe('# Q&A\n\n# 議題')
    await userEvent.keyboard('a')
    // The moment goes to the end of the notes while the cursor stays behind `a`, so the `b` typed
    // next makes `ab` under the first heading.
    notes.insertAtEnd('[~01:05] You: hi')
    await userEvent.keyboard('b')
    // There is no such heading, so the answer is false and the cursor has to stay where it is.
    expect(notes.goToHeading('予算')).toBe(false)
    expect(notes.goToHeading('議題')).toBe(true)
    await userEvent.keyboard('{Enter}c')
    notes.insertAtCursor('# Hiring')
    await userEvent.keyboard('d')
    // The moment is still last, although `c`, the new heading and `d` were written after it was
    // added.
    expect(notes.getMarkdown()).toBe('# Q&A\n\nab\n\n# 議題\n\nc\n\n# Hiring\n\nd\n\n[~01:05] You: hi')
  })

  // The cursor starts behind the first letter of `larch`. In the second row the list is cut in
  // two, and `oak` goes on below as a list of its own. In the last row `{End}{Enter}` makes an
  // empty bullet, which has to give way to the heading.
  test.each([
    ['inside a word', 'the larch', '', 'the larch\n\n# Hiring\n\n!'],
    ['in a list', '- larch\n- oak', '', '- larch\n\n# Hiring\n\n!\n\n- oak'],
    ['in a nested list', '- a\n  - larch', '', '- a\n  - larch\n\n# Hiring\n\n!'],
    ['on an empty bullet', '- a\n- larch', '{End}{Enter}', '- a\n- larch\n\n# Hiring\n\n!'],
  ])('a heading that comes to a cursor %s goes below that line', async (_where, initialContent, keys, expected) => {
    const { notes } = await openOwnNotes({ initialContent })
    select('larch', { isCursor: true })
    if (keys) await userEvent.keyboard(keys)
    notes.insertAtCursor('# Hiring')
    await userEvent.keyboard('!')
    expect(notes.getMarkdown()).toBe(expected)
    // An empty bullet would be easy to miss in the Markdown, so the page is asked as well.
    expect(textsOf('li')).not.toContain('')
  })

  test('a picture leaves the words and the picture that are selected', async () => {
    const { notes } = await openOwnNotes({ initialContent: `larch\n\n![plan](${PNG} "a")` })
    select('larch')
    notes.insertImage({ src: PNG, title: 'b' })
    await page.getByAltText('plan').click()
    await expect.poll(() => document.querySelector('.ProseMirror-selectednode')).not.toBeNull()
    notes.insertImage({ src: PNG, title: 'c' })
    // Reduces the notes to the word and the titles in their order. `b` stands after `larch` and
    // not in its place, and `c` likewise after the selected picture `a`.
    expect(notes.getMarkdown().match(/larch|"\w"/g)).toEqual(['larch', '"b"', '"a"', '"c"'])
  })

  test('who is on the empty last line writes on under the heading that the host adds, and not in it', async () => {
    const { notes } = await openOwnNotes()
    await userEvent.keyboard('larch{Enter}')
    // The Markdown does not contain the empty last line on which the cursor is, so the new text
    // alone cannot say where to write on. It has to be the line under the first heading that was
    // added.
    notes.setMarkdown(`${notes.getMarkdown()}\n\n# Next\n\n# Last`)
    await userEvent.keyboard('!')
    expect(notes.getMarkdown()).toBe('larch\n\n# Next\n\n!\n\n# Last')

    await userEvent.keyboard('{Control>}{End}{/Control}')
    await userEvent.keyboard('oak{Enter}')
    // Sets the notes to their own text, which again lacks the empty line. The cursor must still
    // get one, or the `?` would be joined to `oak`.
    notes.setMarkdown(notes.getMarkdown())
    await userEvent.keyboard('?')
    expect(notes.getMarkdown()).toContain('# Last\n\noak\n\n?')
  })

  test('a click under the first heading of a scaffold writes there', async () => {
    const { notes } = await openOwnNotes()
    // Takes the focus out of the text, so that the click below has to bring it back and set the
    // cursor.
    page.getByRole('button', { name: 'Bold' }).element().focus()
    notes.setMarkdown('# A\n\n# B')
    // This is the empty line under `# A`. The Markdown has no sign of it, but there must be a
    // place to click.
    await textbox().getByRole('paragraph').first().click()
    await userEvent.keyboard('x')
    expect(notes.getMarkdown()).toBe('# A\n\nx\n\n# B')
  })

  test.each([
    { meanwhile: 'nothing else', selected: 'oak', expected: `**Oak** or larch\n\n![](${PNG})` },
    { meanwhile: 'another word', selected: 'larch', expected: `**Oak** or larch\n\n![](${PNG})` },
  ])('an enhanced passage replaces itself when $meanwhile was selected meanwhile', async ({ selected, expected }) => {
    const onEnhanceSelection = vi.fn()
    const { notes } = await openOwnNotes({ initialContent: `oak or larch\n\n![](${PNG})`, onEnhanceSelection })
    select('oak')
    const button = page.getByRole('button', { name: 'Enhance the selection' })
    await button.click()
    await expect.element(button).toBeDisabled()
    select(selected)
    // The second argument of the call takes the result. It must replace `oak`, for which it was
    // asked, also when `larch` is selected by now.
    onEnhanceSelection.mock.calls[0]?.[1]('**Oak**')
    expect(notes.getMarkdown()).toBe(expected)
  })

  test('a failed enhancement changes nothing and can be asked for again', async () => {
    const onEnhanceSelection = vi.fn(() => Promise.reject(new Error('no model')))
    const { notes } = await openOwnNotes({ initialContent: 'oak', onEnhanceSelection })
    select('oak')
    await page.getByRole('button', { name: 'Enhance the selection' }).click()
    // The button is disabled while an answer is awaited, so this click gets through once the
    // failure has released it.
    await page.getByRole('button', { name: 'Enhance the selection' }).click()
    expect(onEnhanceSelection).toHaveBeenCalledTimes(2)
    expect(notes.getMarkdown()).toBe('oak')
  })

  test('find steps through the words, and replaces one or all, but never inside a picture', async () => {
    const { notes } = await openOwnNotes({ initialContent: `Go go\n\n![](${PNG})\n\n- **go**` })
    await userEvent.keyboard('{Control>}h{/Control}go{Enter}')
    // The words in either case and the bold one make three. The text of the picture's address
    // contains the letters `go` too, and must not be counted.
    await expect.element(page.getByRole('status')).toHaveTextContent('2 of 3')
    // `$&` stands for the match in the replacement of JavaScript's `replace`. Here it has to
    // arrive as the two characters typed.
    await page.getByLabelText('Replace with').fill('$&o')
    await userEvent.keyboard('{Enter}')
    expect(notes.getMarkdown()).toBe(`Go $&o\n\n![](${PNG})\n\n- **go**`)
    await page.getByRole('button', { name: 'Replace all' }).click()
    expect(notes.getMarkdown()).toBe(`$&o $&o\n\n![](${PNG})\n\n- **$&o**`)
    await userEvent.keyboard('{Escape}')
    await expect.element(textbox()).toHaveFocus()
  })
})

describe('enhanced notes', () => {
  // The first AI passage follows the person's own bullet in the same list, and the second is a
  // paragraph, so an edit can be checked right beside a mark.
  const content = `# Deck\n\n- mine\n${ai('- first [~12:30]')}\n\n${ai('second [~1:02:03]')}`

  test('editing AI text makes it the person’s until that is undone, and editing elsewhere does not', async () => {
    const onSave = vi.fn()
    const { notes } = await openEnhancedNotes({ content, onSave })
    select('mine', { isCursor: true })
    await userEvent.keyboard('x')
    expect(textsOf('.ai-generated-text')).toHaveLength(2)
    select('first', { isCursor: true })
    await userEvent.keyboard('x')
    expect(textsOf('.ai-generated-text')).toEqual(['second [~1:02:03]'])
    await notes.flush()
    // The marks around `first` are gone from the text, and the second argument names the passage
    // that the person has taken over.
    expect(onSave).toHaveBeenLastCalledWith(`# Deck\n\n- mxine\n- fxirst [~12:30]\n\n${ai('second [~1:02:03]')}`, [
      'ai-1',
    ])
    await userEvent.keyboard('yz')
    // One Undo takes `x`, `y` and `z` out of `first` together, although a save came after the `x`.
    // The `x` in `mxine` is another step and stays.
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(textsOf('.ai-generated-text')).toHaveLength(2)
    await notes.flush()
    expect(onSave).toHaveBeenLastCalledWith(content.replace('mine', 'mxine'), [])
    await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}')
    expect(textsOf('.ai-generated-text')).toEqual(['second [~1:02:03]'])
  })

  test('Undo gives AI text back to the AI also when own words before it were deleted with it', async () => {
    const before = `${ai('first')}\n\nab`
    const { notes } = await openEnhancedNotes({ content: before })
    select('ab')
    // Two Backspaces delete `ab`, the third removes the empty line and the fourth takes the `t` of
    // `first`. Own words and AI text thus go in one step, which a single Undo must give back with
    // the marks.
    await userEvent.keyboard('{End}{Backspace}{Backspace}{Backspace}{Backspace}')
    expect(notes.getMarkdown()).toBe('firs')
    await userEvent.keyboard('{Control>}z{/Control}')
    expect(notes.getMarkdown()).toBe(before)
  })

  test('new notes from the host replace the text, and Undo and Redo go back and forth with the marks', async () => {
    const onSave = vi.fn()
    const { notes, setContent } = await openEnhancedNotes({ content, onSave })
    select('first', { isCursor: true })
    await userEvent.keyboard('x')
    const edited = notes.getMarkdown()
    // Leaves nothing unsaved, so the text of the host replaces the notes. Typing that is not saved
    // yet is the case of the next test.
    await notes.flush()
    setContent(`${ai('polished')}\n\nTyped`)
    await expect.poll(() => notes.getMarkdown()).toContain('polished')
    select('Typed', { isCursor: true })
    await userEvent.keyboard('y')
    await notes.flush()
    // The passage taken over in the old notes is no longer reported, as the new ones start with an
    // empty list.
    expect(onSave).toHaveBeenLastCalledWith(`${ai('polished')}\n\nTyyped`, [])

    // What each Undo must show: the new notes without the `y`, the old notes with their edit, and
    // the old notes as they were opened.
    const steps = [`${ai('polished')}\n\nTyped`, edited, content]
    for (const step of steps) {
      await userEvent.keyboard('{Control>}z{/Control}')
      expect(notes.getMarkdown()).toBe(step)
    }
    // After three Undos the page shows the last of `steps`, so the way back begins with the one
    // before it. Two Redos lead to the new notes.
    for (const step of steps.toReversed().slice(1)) {
      await userEvent.keyboard('{Control>}{Shift>}z{/Shift}{/Control}')
      expect(notes.getMarkdown()).toBe(step)
    }
  })

  test('notes that the host brings from another computer leave what was typed, and the cursor in its line', async () => {
    const { notes, setContent } = await openEnhancedNotes({ content: '- ab', onSave: vi.fn() })
    select('ab', { isCursor: true })
    await userEvent.keyboard('{End}{Enter}typed')
    // The host does not know of `typed`, which is not saved yet, and brings a line above it. Both
    // must be in the result, and the cursor must move down along with its line.
    setContent('- paint\n- ab')
    await expect.poll(() => notes.getMarkdown()).toBe('- paint\n- ab\n- typed')
    await userEvent.keyboard(' on')
    expect(notes.getMarkdown()).toBe('- paint\n- ab\n- typed on')
  })

  test('a save that the host hands back does not undo what was typed since', async () => {
    const onSave = vi.fn()
    const { notes, setContent } = await openEnhancedNotes({ content: 'ab', onSave })
    select('ab', { isCursor: true })
    await userEvent.keyboard('1')
    await notes.flush()
    await userEvent.keyboard('2')
    // The host hands back what was saved before the `2`. Taken for new notes, it would delete that
    // letter.
    setContent('a1b')
    expect(notes.getMarkdown()).toBe('a12b')
  })

  test('Paste as Markdown appends a list and keeps the marks', async () => {
    const clipboard = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue('• a\n◦ b')
    onTestFinished(() => clipboard.mockRestore())
    const { notes } = await openEnhancedNotes({ content })
    // The click is on the heading, yet the list belongs at the end of the notes.
    await page.getByText('Deck').click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Paste as Markdown' }).click()
    await expect.poll(() => notes.getMarkdown()).toBe(`${content}\n\n- a\n- b`)
  })

  test('a time becomes a link when it is typed, and stops being one when it is broken', async () => {
    await openEnhancedNotes({ content, onTimestampClick: vi.fn() })
    select('12:30', { isCursor: true })
    // Makes `1x2:30` of the time, which is none any more, so one link is left.
    await userEvent.keyboard('x')
    expect(textsOf('.timestamp-link')).toEqual(['[~1:02:03]'])
    // The link appears with the closing bracket. It comes first in the result because the links
    // are read in the order of the page.
    await userEvent.keyboard('{End} [[~5:04]')
    expect(textsOf('.timestamp-link')).toEqual(['[~5:04]', '[~1:02:03]'])
  })

  test('in notes that are only read, a time is followed by click and by key', async () => {
    const onTimestampClick = vi.fn()
    await openEnhancedNotes({ content, readOnly: true, onTimestampClick })
    await page.getByTitle('Go to 12:30 in the transcript').click()
    // The click leaves the focus at the first link, so one Tab leads to the second.
    await userEvent.keyboard('{Tab}{Enter}')
    // In seconds: 12:30 is 12 × 60 + 30 = 750, and 1:02:03 is 3600 + 120 + 3 = 3723.
    expect(onTimestampClick.mock.calls).toEqual([[750], [3723]])
  })
})
