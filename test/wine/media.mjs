/**
 * `node test/wine/media.mjs FOLDER FILES` runs unit tests with the ffmpeg that Windows gets, which is years older than that of
 * Linux. What a test makes for itself still comes from the latter. Without `setts`, which the old one lacks, a recording
 * becomes seekable only after its end, and its sound may play unevenly: some tests of screen recordings say so.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { findProgram } from '../../scripts/find-program.mjs'
import { projectDir } from '../../scripts/project.mjs'
import { openFolder, prepareFolder } from './folder.mjs'

const [, , path, ...files] = process.argv
const wine = openFolder(path)
await prepareFolder(wine)

const programs = join(wine.folder, 'media-programs')
mkdirSync(programs, { recursive: true })
for (const name of ['ffmpeg', 'ffprobe']) {
  const lines = [
    '#!/bin/sh',
    `case " $* " in *" lavfi "*|*" -fps_mode "*) exec '${findProgram([name])}' "$@";; esac`,
    `exec wine '${join(wine.packages, `@${name}-installer/win32-x64/${name}.exe`)}' "$@"`,
  ]
  writeFileSync(join(programs, name), `${lines.join('\n')}\n`, { mode: 0o755 })
}
const args = [
  join(projectDir, 'node_modules/vitest/vitest.mjs'),
  'run',
  '--project=node',
  '--project=services',
  ...files,
]
const PATH = [programs, process.env.PATH].join(delimiter)
const { status } = spawnSync(process.execPath, args, {
  cwd: projectDir,
  stdio: 'inherit',
  env: { ...process.env, ...wine.env, PATH },
})
process.exit(status ?? 1)
