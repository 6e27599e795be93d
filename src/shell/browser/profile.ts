import { mkdirSync, readFileSync, readlinkSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { psQuote } from '@node/processes/powershell'
import { runProgram } from '@node/processes/run'
import { becomesTrueWithin } from '@node/waiting'
import { isRecord, parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'

const STALE_BROWSER_GRACE_MS = 3 * SECOND
const PROGRAM_TIMEOUT_MS = 30 * SECOND

/** What no switch can set. */
const PREFERENCES: Record<string, unknown> = {
  'autofill.credit_card_enabled': false,
  'autofill.profile_enabled': false,
  // Where the windows stood is for the application to remember.
  'browser.app_window_placement': {},
  // A frame that the window manager draws can be taken off; one that the browser draws cannot.
  'browser.custom_chrome_frame': false,
  credentials_enable_service: false,
  'download_bubble.partial_view_enabled': false,
  'partition.per_host_zoom_levels': {},
  'profile.default_content_setting_values.automatic_downloads': 1,
  'profile.exit_type': 'Normal',
  'profile.password_manager_leak_detection': false,
  'translate.enabled': false,
}

/** Makes the folder ready for a browser to start in. Sites get the languages, the most wanted first. */
export async function prepareProfile(folder: string, languages: string[]): Promise<void> {
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 })
  await endStaleBrowser(folder)
  const locks = process.platform === 'win32' ? [] : ['SingletonLock', 'SingletonSocket', 'SingletonCookie']
  for (const name of [...locks, 'DevToolsActivePort']) rmSync(join(folder, name), { force: true })
  const preferences = { ...PREFERENCES, 'intl.selected_languages': languages.join() }
  writePreferences(join(folder, 'Default', 'Preferences'), preferences)
}

/** The browser of a main process that was killed ends by itself. It gets time to write its storage, and no more. */
async function endStaleBrowser(folder: string): Promise<void> {
  if (process.platform === 'win32') return endStaleBrowserOfWindows(folder)
  const pid = Number(readOrEmpty(() => readlinkSync(join(folder, 'SingletonLock'))).match(/-(\d+)$/)?.[1])
  if (!pid) return
  const isGone = async () => !(await readCommandLine(pid)).includes(`--user-data-dir=${folder}`)
  if (await becomesTrueWithin(STALE_BROWSER_GRACE_MS, isGone)) return
  console.warn(`[Shell] ending the browser (process ${pid}) that an earlier run left behind`)
  process.kill(pid, 'SIGKILL')
  await becomesTrueWithin(STALE_BROWSER_GRACE_MS, isGone)
}

/** On Windows, the browser holds `lockfile` for as long as it runs. */
async function endStaleBrowserOfWindows(folder: string): Promise<void> {
  const isGone = async () => {
    try {
      rmSync(join(folder, 'lockfile'), { force: true })
      return true
    } catch {
      return false
    }
  }
  if (await becomesTrueWithin(STALE_BROWSER_GRACE_MS, isGone)) return
  console.warn('[Shell] ending the browser that an earlier run left behind')
  const isOurs = `$_.CommandLine -and $_.CommandLine.Contains(${psQuote(`--user-data-dir=${folder}`)})`
  const script = `Get-CimInstance Win32_Process | Where-Object { ${isOurs} -and $_.ProcessId -ne $PID } | ForEach-Object { Stop-Process -Force $_.ProcessId }`
  const args = ['-NoProfile', '-Command', script]
  await runProgram('powershell.exe', args, { timeoutMs: PROGRAM_TIMEOUT_MS }).catch(() => {})
  await becomesTrueWithin(STALE_BROWSER_GRACE_MS, isGone)
}

async function readCommandLine(pid: number): Promise<string> {
  if (process.platform === 'linux') return readOrEmpty(() => readFileSync(`/proc/${pid}/cmdline`, 'utf8'))
  const listing = runProgram('ps', ['-ww', '-o', 'command=', '-p', String(pid)], { timeoutMs: PROGRAM_TIMEOUT_MS })
  return listing.then(({ stdout }) => stdout).catch(() => '')
}

function writePreferences(file: string, changes: Record<string, unknown>): void {
  const preferences = Object.entries(changes).reduce(
    (tree, [path, value]) => withValue(tree, path.split('.'), value),
    parseJson(readOrEmpty(() => readFileSync(file, 'utf8'))),
  )
  const text = JSON.stringify(preferences)
  writeFileSync(`${file}.new`, text)
  try {
    renameSync(`${file}.new`, file)
  } catch {
    // On Windows a virus scanner may hold the new file for a moment.
    writeFileSync(file, text)
  }
}

function withValue(tree: unknown, [name, ...below]: string[], value: unknown): unknown {
  if (name === undefined) return value
  const branches = isRecord(tree) ? tree : {}
  return { ...branches, [name]: withValue(branches[name], below, value) }
}

function readOrEmpty(read: () => string): string {
  try {
    return read()
  } catch {
    return ''
  }
}
