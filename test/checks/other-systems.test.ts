/** What runs only on Windows is compiled here all the same: nobody would notice before a person there does. */
import { execFile } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, test } from 'vitest'
import { projectDir } from '../../scripts/project.mjs'

const resources = join(projectDir, 'resources')
const programs = readdirSync(resources).filter((name) => name.endsWith('.cs'))

test('there are programs to compile', () => expect(programs).not.toEqual([]))

// The PowerShell of Windows knows C# 5 and takes every warning for an error.
test.each(programs)('%s compiles on Windows', async (name) => {
  const output = join(temporaryFolder(), 'program.dll')
  const references = ['-r:System.Drawing', '-r:System.Windows.Forms']
  const switches = ['-langversion:5', '-warnaserror', '-target:library', `-out:${output}`, ...references]
  await promisify(execFile)('mcs', [...switches, join(resources, name)])
})
