import type { NotesEditorHandle } from '@renderer/components/notes/contract'
import { EnhancedNotesEditor } from '@renderer/components/notes/editors'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { render } from '@test/pages/render'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { insertScreenshot, insertTurn, writeMarksKeptOffPage } from './notes-insertions'

const PICTURE = 'data:image/png;base64,AAAA'

function openNotes(): Promise<NotesEditorHandle> {
  onTestFinished(useMeetingStore.getState().reset)
  useMeetingStore.setState({
    status: 'recording',
    speakerNames: { A: 'Mara' },
    transcriptTurns: [{ speaker: 'A', text: 'Larch.', startMs: 60_000, endMs: 61_000, isFinal: true }],
  })
  return new Promise((resolve) =>
    render(<EnhancedNotesEditor content="" onReady={(editor) => editor && resolve(editor)} />),
  )
}

const linesOf = (editor: NotesEditorHandle) => editor.getMarkdown().split('\n').filter(Boolean)

test('a screenshot comes with its time and what was said, and after Stop alone', async () => {
  const editor = await openNotes()
  insertScreenshot(editor, PICTURE, 65)
  useMeetingStore.setState({ status: 'completed' })
  insertScreenshot(editor, PICTURE, 70)
  expect(linesOf(editor)).toEqual([
    '[~01:05] Mara: “Larch.”',
    `![](${PICTURE} "screenshot-65s")`,
    `![](${PICTURE} "screenshot-70s")`,
  ])
})

test('a long turn goes in whole, and comes into sight below long notes', async () => {
  const editor = await openNotes()
  editor.setMarkdown('A note\n\n'.repeat(100))
  const text = `${'Larch keeps its colour. '.repeat(20)}Oak goes dark.`
  insertTurn(editor, { speaker: 'A', text, startMs: 60_000, endMs: 90_000, isFinal: true })
  expect(linesOf(editor).at(-1)).toBe(`[~01:00] Mara: “${text}”`)
  await expect.element(page.getByText(/Oak goes dark/)).toBeInViewport()
})

test('marks are written in their order, and only once', async () => {
  const editor = await openNotes()
  for (const time of [5000, 62_000]) useMeetingStore.getState().addBookmark(time)
  writeMarksKeptOffPage(editor)
  writeMarksKeptOffPage(editor)
  expect(linesOf(editor)).toEqual(['[~00:05]', '[~01:02] Mara: “Larch.”'])
})
