import { randomUUID } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MIGRATIONS } from '@cloud/migrations'
import { openStore } from '@cloud/store/store'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { removeGarbage } from './garbage'
import { ObjectStorage } from './object-storage'

test('a file that cannot be deleted keeps no other one', async () => {
  const folder = temporaryFolder()
  const store = openStore(folder, MIGRATIONS, Date.now)
  onTestFinished(() => store.close())
  const storage = new ObjectStorage(folder, folder)
  const [stuck, free] = [randomUUID(), randomUUID()]
  mkdirSync(storage.pathOf(stuck), { recursive: true })
  writeFileSync(join(storage.pathOf(stuck), 'open'), '')
  writeFileSync(storage.pathOf(free), 'sound')
  for (const key of [stuck, free]) store.run('INSERT INTO storage_garbage (object_key) VALUES (?)', key)

  await removeGarbage(store, storage)
  expect(store.all('SELECT object_key AS key FROM storage_garbage')).toEqual([{ key: stuck }])
  expect(await storage.sizeOf(free)).toBeNull()
})
