/*
 * Runs the main log and the rewriting of stack positions on real files in temporary folders. The
 * first test sends lines through a logger and the captured console, then reads the finished file
 * back. The second makes a source map with Vite's transform and checks that positions in the
 * generated code lead back to the source.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { transformWithOxc } from 'vite'
import { expect, test } from 'vitest'
import { MainLog } from './main-log'
import { withSourcePositions } from './source-positions'

test('early lines, tagged lines and errors on the console reach the file, redacted and in order', async () => {
  const log = createLogger('Test')
  const events = new Emitter<{ ping: [] }>()
  events.on('ping', () => {
    throw new Error('no pong')
  })

  const mainLog = new MainLog()
  // No file is open yet, so this line waits in memory and must still come first once `open` writes
  // it.
  log.info('100%d before the folder is known', 1)
  const path = mainLog.open(temporaryFolder())
  log.warn('refused:', { refresh_token: 'r1', user: 'ada@example.com' })
  events.emit('ping')
  await mainLog.stop()

  // The pattern strips the time at the start of each line; the empty last item comes from the
  // final line break.
  expect(readFileSync(path, 'utf8').replace(/^\S+ /gm, '').split('\n')).toEqual([
    'info [Test] 100%d before the folder is known 1',
    "warning [Test] refused: { refresh_token: '[redacted]', user: '[redacted]' }",
    expect.stringMatching(/^error \[Events\] a listener of ping failed: Error: no pong ⏎ +at /),
    '',
  ])
})

test('a stack trace names positions in the sources, or in a bundle that has no map', async () => {
  const source = `interface Line { text: string }
type Lines = Line[]

export const first = (lines: Lines) => lines[0]!.text; export const last = (lines: Lines) => lines.at(-1)!.text

export function count(lines: Lines): number {
  return lines.length
}`
  const { code, map } = await transformWithOxc(source, 'lines.ts')
  const bundle = join(temporaryFolder(), 'bundle.js')
  // The map alone is written, since the lookup reads that file and not the bundle itself.
  writeFileSync(`${bundle}.map`, JSON.stringify(map))

  // Counts from one: in the source, `return` follows six line breaks and two spaces, which gives
  // `:7:3`.
  const positionIn = (text: string, word: string) => {
    const before = text.slice(0, text.indexOf(word)).split('\n')
    return `:${before.length}:${(before.at(-1)?.length ?? 0) + 1}`
  }
  for (const word of ['lines[0]', 'lines.at', 'return']) {
    const position = `${pathToFileURL(bundle)}${positionIn(code, word)}`
    expect(withSourcePositions(`at (${position})`)).toBe(`at (lines.ts${positionIn(source, word)})`)
  }
  const unmapped = `at (${pathToFileURL(`${bundle}.js`)}:1:1)`
  expect(withSourcePositions(unmapped)).toBe(unmapped)
})
