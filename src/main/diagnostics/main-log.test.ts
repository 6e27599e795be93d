import { readFileSync } from 'node:fs'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { MainLog } from './main-log'

test('early lines, tagged lines and errors on the console reach the file, redacted and in order', async () => {
  const log = createLogger('Test')
  const events = new Emitter<{ ping: [] }>()
  events.on('ping', () => {
    throw new Error('no pong')
  })

  const mainLog = new MainLog()
  log.info('100%d before the folder is known', 1)
  const path = mainLog.open(temporaryFolder())
  log.warn('refused:', { refresh_token: 'r1', user: 'ada@example.com' })
  events.emit('ping')
  await mainLog.stop()

  expect(readFileSync(path, 'utf8').replace(/^\S+ /gm, '').split('\n')).toEqual([
    'info [Test] 100%d before the folder is known 1',
    "warning [Test] refused: { refresh_token: '[redacted]', user: '[redacted]' }",
    expect.stringMatching(/^error \[Events\] a listener of ping failed: Error: no pong ⏎ +at /),
    '',
  ])
})
