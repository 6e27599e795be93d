import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { replaceFileInUse } from './rename-with-retry'

test('a new file that cannot be moved yet is moved later, also to where there was none', async () => {
  const folder = temporaryFolder()
  const source = join(folder, 'new')
  const target = join(folder, 'program')
  const replaced = replaceFileInUse(source, target, join(folder, 'old'))
  await delay(20)
  writeFileSync(source, 'content')
  await replaced
  expect(readFileSync(target, 'utf8')).toBe('content')
})
