import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { getUserDataDir } from '@main/shell'
import { isRunning } from '@test/fixtures/is-running'
import { installFakeShell } from '@test/fixtures/shell'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { expect, onTestFinished, test } from 'vitest'
import { isOrphanOfflineEngine, sweepOrphanOfflineEngines } from './orphans'
import { getBinDir } from './paths'
import { parsePsOutput, parseTasklistOutput } from './processes'
import { listRecordedEngineChildren, runEngineProgram } from './run-engine'

function placeEngine(folder: string): string {
  mkdirSync(folder, { recursive: true })
  copyFileSync('/bin/sleep', join(folder, 'whisper-cli'))
  return join(folder, 'whisper-cli')
}

/** Starts the program under another living parent, as after an adoption. */
async function startElsewhere(program: string, { isRecorded }: { isRecorded: boolean }): Promise<number> {
  const parent = spawn('sh', ['-c', '"$0" 600 & echo $!; wait', program], { detached: true })
  onTestFinished(() => void (parent.exitCode ?? process.kill(-Number(parent.pid), 'SIGKILL')))
  const pid = Number(await once(parent.stdout, 'data'))
  await expect.poll(() => readFileSync(`/proc/${pid}/comm`, 'utf8')).toBe('whisper-cli\n')
  mkdirSync(join(getUserDataDir(), 'running-engines'), { recursive: true })
  if (isRecorded) writeFileSync(join(getUserDataDir(), 'running-engines', String(pid)), '')
  return pid
}

test('the sweep ends what an earlier run left, and spares a running job and the programs of others', async () => {
  installFakeShell()
  const [ours, theirs] = [placeEngine(getBinDir()), placeEngine(temporaryFolder())]
  const orphan = await startElsewhere(ours, { isRecorded: true })
  const others = [await startElsewhere(ours, { isRecorded: false }), await startElsewhere(theirs, { isRecorded: true })]
  const cancel = new AbortController()
  const jobPids: number[] = []
  const job = runEngineProgram(ours, ['600'], {
    timeoutMs: null,
    signal: cancel.signal,
    onStart: (pid) => jobPids.push(pid),
  })

  await sweepOrphanOfflineEngines()

  await expect.poll(() => isRunning(orphan)).toBe(false)
  expect([...others, ...jobPids].map(isRunning)).toEqual([true, true, true])
  expect(listRecordedEngineChildren()).toEqual(jobPids)
  cancel.abort()
  await expect(job).rejects.toMatchObject({ code: 'CANCELLED' })
  expect(listRecordedEngineChildren()).toEqual([])
})

test.each([
  { ppid: 555, isOrphan: false },
  { ppid: 556, isOrphan: true },
  { ppid: 1, isOrphan: true },
  { ppid: 100, isOrphan: false },
  { ppid: null, isOrphan: false },
])('an engine whose parent is $ppid is an orphan: $isOrphan', ({ ppid, isOrphan }) => {
  expect(isOrphanOfflineEngine({ pid: 7, ppid, imageName: 'whisper-cli.exe' }, 100, new Set([1, 555]))).toBe(isOrphan)
})

test('the process lists of Windows and macOS are read', () => {
  expect(parseTasklistOutput('"Whisper-CLI.exe","12345","Console"\r\n\r\nINFO: none\r\n"System Idle","0"')).toEqual([
    { pid: 12345, ppid: null, imageName: 'whisper-cli.exe' },
  ])
  expect(parsePsOutput('  PID  PPID COMM\n 12     1 /Application Support/whisper-cli\n')).toEqual([
    { pid: 12, ppid: 1, imageName: '/application support/whisper-cli' },
  ])
})
