import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import { getShell, ownProcessIds } from '@main/shell'
import { createLogger } from '@node/log'
import { runProgram } from '@node/processes/run'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import type { Platform } from '@shared/launch-values'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import type { OtherPrograms } from '@shell/api'
import {
  type DetectedMeeting,
  firstOfEachPlatform,
  macMicActivityToMeetings,
  parseBrowserMeetingTitles,
  parseMacMicActivity,
  parseMeetingProcesses,
  parseMicConsentSubkeys,
  parsePowerShellProcesses,
} from './parse'

const log = createLogger('ProcessMonitor')

/** Starting a program costs time, above all PowerShell. */
export const PROBE_INTERVAL_MS = 10 * SECOND
const REPEAT_LOG_MS = 5 * MINUTE
const TASKLIST_TIMEOUT_MS = 4 * SECOND
const POWERSHELL_TIMEOUT_MS = 6 * SECOND
const MAC_TIMEOUT_MS = 4 * SECOND
const MAX_ERROR_LENGTH = 500

const LIST_PROCESSES = 'Get-Process | Select-Object -ExpandProperty ProcessName'

interface DetectorNeeds {
  platform: Platform
  run?: typeof runProgram
  /** The names of the running programs, one to a line, where the kernel lists them. */
  readProcessNames?(): string
  /** Given on Windows. */
  otherPrograms?: OtherPrograms
  /** Heavy work goes on: no program is started, and what those found last still counts. */
  isPaused(): boolean
}

/** Looks for calls on this computer. */
export class MeetingDetector {
  readonly #isPaused: () => boolean
  readonly #run: typeof runProgram
  readonly #probes: Probe[]
  /** What only a program has told. As soon as another look finds the call, that one also shows its end. */
  #toRepeat: DetectedMeeting[] = []
  readonly #missing = new Set<string>()
  /** Failures that an error report would already show, until the next success. */
  readonly #reported = new Set<string>()

  constructor({
    platform,
    run = runProgram,
    readProcessNames = readKernelProcessNames,
    otherPrograms,
    isPaused,
  }: DetectorNeeds) {
    this.#isPaused = isPaused
    this.#run = run
    const probes: Record<Platform, Probe[]> = {
      linux: [new Probe('list processes', async () => parseMeetingProcesses(readProcessNames()))],
      win32: [
        new Probe('list processes', () => this.#listWindowsProcesses(), true),
        new Probe('detect browser meetings', async () =>
          parseBrowserMeetingTitles((await otherPrograms?.listTitles())?.join('\n') ?? ''),
        ),
        new Probe('detect microphone activity', async () => {
          const users = (await otherPrograms?.listMicrophoneUsers()) ?? []
          return parseMicConsentSubkeys(users.map(({ program, stoppedAt }) => `${program}\t${stoppedAt}`).join('\n'))
        }),
      ],
      darwin: [new Probe('detect microphone activity', () => this.#readMacMicrophone(), true)],
    }
    this.#probes = probes[platform]
  }

  /** Every look would start a program, so for now nothing is known. */
  isBlind(): boolean {
    return this.#isPaused() && this.#probes.every(({ startsProgram }) => startsProgram)
  }

  /** One meeting for each platform at most. Never rejects. */
  async detectRunningMeetingApps(): Promise<DetectedMeeting[]> {
    const isPaused = this.#isPaused()
    const [byProgram, others] = await Promise.all([isPaused ? [] : this.#read(true), this.#read(false)])
    if (!isPaused) this.#toRepeat = byProgram.map((meeting) => ({ ...meeting, isRepeated: true }))
    this.#toRepeat = this.#toRepeat.filter(({ platform }) => others.every((other) => other.platform !== platform))
    return firstOfEachPlatform([...(isPaused ? this.#toRepeat : byProgram), ...others])
  }

  async #read(startsProgram: boolean): Promise<DetectedMeeting[]> {
    const probes = this.#probes.filter((probe) => probe.startsProgram === startsProgram)
    return (await Promise.all(probes.map((probe) => probe.read()))).flat()
  }

  async #listWindowsProcesses(): Promise<DetectedMeeting[]> {
    const tasklist = await this.#tryListing('tasklist', ['/FO', 'CSV', '/NH'], TASKLIST_TIMEOUT_MS)
    const list =
      tasklist ??
      (await this.#tryListing('powershell.exe', ['-NoProfile', '-Command', LIST_PROCESSES], POWERSHELL_TIMEOUT_MS))
    if (list === null) throw new Error('tasklist + powershell both failed')
    this.#reported.clear()
    return tasklist === null ? parsePowerShellProcesses(list) : parseMeetingProcesses(list)
  }

  /** Null when it failed. A program that is not there is not tried again. */
  async #tryListing(command: string, args: string[], timeoutMs: Milliseconds): Promise<string | null> {
    if (this.#missing.has(command)) return null
    try {
      return await this.#output(command, args, timeoutMs)
    } catch (error) {
      if (errorCode(error) === 'ENOENT') this.#missing.add(command)
      this.#leaveBreadcrumb(command, args, error)
      return null
    }
  }

  #leaveBreadcrumb(command: string, args: string[], error: unknown): void {
    const key = `${command}::${errorMessage(error)}`
    if (this.#reported.has(key)) return
    this.#reported.add(key)
    addBreadcrumb({
      category: 'process_monitor',
      level: 'warning',
      message: 'process_monitor_spawn_failed',
      data: {
        command,
        args: args.join(' '),
        errorCode: errorCode(error) ?? null,
        errorMessage: errorMessage(error).slice(0, MAX_ERROR_LENGTH),
      },
    })
  }

  async #readMacMicrophone(): Promise<DetectedMeeting[]> {
    const helper = resolveMacMicHelperPath()
    if (!helper) return []
    const activity = parseMacMicActivity(await this.#output(helper, [], MAC_TIMEOUT_MS))
    if (!activity) throw new Error('the helper printed something else')
    const needsPaths = !activity.perProcessApi && activity.defaultInputRunning
    const paths = needsPaths ? await this.#output('/bin/ps', ['-axo', 'comm='], MAC_TIMEOUT_MS) : null
    // While we record, the system sees a process of ours at the microphone.
    return macMicActivityToMeetings(activity, await ownProcessIds(), paths)
  }

  async #output(command: string, args: string[], timeoutMs: Milliseconds): Promise<string> {
    const { exitCode, stdout } = await this.#run(command, args, { timeoutMs, graceMs: 0 })
    if (exitCode !== 0) throw new AppError(`EXIT_${exitCode}`, `${command} ended with ${exitCode}`)
    return stdout
  }
}

/** One way of looking. Between its runs, and for one look after a failure, it repeats what it found last. */
class Probe {
  #found: DetectedMeeting[] = []
  #startedAt = Number.NEGATIVE_INFINITY
  #isRunning = false
  #failingSince: Milliseconds | null = null
  #hasRepeated = false
  #lastLogged = { key: '', at: 0 }

  constructor(
    private readonly label: string,
    private readonly look: () => Promise<DetectedMeeting[]>,
    readonly startsProgram = false,
  ) {}

  async read(): Promise<DetectedMeeting[]> {
    const now = performance.now()
    if (this.#isRunning || now - this.#startedAt < PROBE_INTERVAL_MS) return this.#current()
    this.#startedAt = now
    this.#isRunning = true
    try {
      this.#found = await this.look()
      this.#failingSince = null
      this.#hasRepeated = false
      this.#lastLogged.key = ''
    } catch (error) {
      this.#failingSince ??= now
      this.#logFailure(error, now)
    } finally {
      this.#isRunning = false
    }
    return this.#current()
  }

  #current(): DetectedMeeting[] {
    if (this.#failingSince === null) return this.#found
    if (this.#hasRepeated) return []
    this.#hasRepeated = true
    return this.#found
  }

  #logFailure(error: unknown, now: Milliseconds): void {
    const key = errorMessage(error)
    if (key === this.#lastLogged.key && now - this.#lastLogged.at < REPEAT_LOG_MS) return
    this.#lastLogged = { key, at: now }
    const failingMs = now - (this.#failingSince ?? now)
    if (failingMs < REPEAT_LOG_MS) log.warn(`${this.label}: ${key} (using cached result)`)
    else log.error(`${this.label} has been failing for ${Math.round(failingMs / SECOND)}s. Last error: ${key}`)
  }
}

/**
 * Of this person alone: whoever else uses the computer may be in a call of their own. Synchronous, because hundreds of
 * small reads cost the thread pool ten times as much.
 */
function readKernelProcessNames(): string {
  const ownUserId = process.getuid?.()
  const names = readdirSync('/proc').map((entry) => {
    if (!/^\d/.test(entry)) return ''
    try {
      return statSync(`/proc/${entry}`).uid === ownUserId ? readFileSync(`/proc/${entry}/comm`, 'utf8') : ''
    } catch {
      // It has just ended.
      return ''
    }
  })
  return names.join('')
}

/** Null in a copy that was built without the helper. */
function resolveMacMicHelperPath(): string | null {
  const path = join(getShell().app.getFolder('resources'), 'mic-activity', 'quorvel-mic-activity')
  return existsSync(path) ? path : null
}
