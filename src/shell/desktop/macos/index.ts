/** What the desktop of macOS offers, by scripts and programs of its own. */
import { type ChildProcess, spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { killChild, trackChild } from '@node/processes/children'
import { byLine, runProgram } from '@node/processes/run'
import { workerPath } from '@node/processes/worker'
import { Emitter } from '@shared/events'
import { isRecord, parseJson } from '@shared/json'
import { MINUTE, type Milliseconds, SECOND } from '@shared/time/durations'
import type { Bitmap, NotificationOptions, PowerEvents, ShellApp, ShellFeature } from '../../api'
import type { SystemServices } from '..'
import { modifierFlags, parseAccelerator } from '../keys/accelerator'
import { KEY_BYTES } from '../secrets/cipher'
import { Secrets } from '../secrets/secrets'
import { createSleepBlockers, type Release } from '../sleep-blockers'
import { type MenuEntry, MenuTray, type TrayIcon } from '../tray/menu-tray'
import { macKeyCode } from './key-codes'
import { toTiff } from './tiff'

const PROGRAM_TIMEOUT_MS = 10 * SECOND
const MOST_DEATHS_A_MINUTE = 5
const FEATURES: ShellFeature[] = ['tray', 'notifications', 'global-shortcuts']

const notificationScript = (isSilent: boolean) => `on run {theTitle, theBody}
  display notification theBody with title theTitle${isSilent ? '' : ' sound name "Ping"'}
end run`

type MacApp = Pick<ShellApp, 'name' | 'getFolder'>

/** `keyProgram` waits for global shortcuts, as `mac-shortcuts.worker.ts` does. */
export function createMacServices(
  app: MacApp,
  onSessionEnding = () => {},
  keyProgram = workerPath('mac-shortcuts'),
): SystemServices {
  const menuBar = new MenuBar(join(app.getFolder('resources'), 'MacDesktop.js'))
  menuBar.on('session-ending', onSessionEnding)
  let hasDesktop = false
  return {
    tray: { create: (image) => new Tray(menuBar, image) },
    shortcuts: new Shortcuts(keyProgram),
    notifications: { show: showNotification },
    secrets: new Secrets(() => readKeys(app.name)),
    power: menuBar.power,
    sleep: createSleepBlockers((kind) => holdWhileRunning('caffeinate', [kind === 'display' ? '-d' : '-i', 'cat'])),
    async start({ headless = false }) {
      hasDesktop = !headless
      if (hasDesktop) menuBar.start()
    },
    supports: (feature) => feature === 'secrets' || (hasDesktop && FEATURES.includes(feature)),
    dispose: () => menuBar.stop(),
  }
}

/** A program that runs beside us is started again when it dies, unless it can't run here. */
class Deaths {
  #latest: Milliseconds[] = []

  /** Returns whether to start it again. */
  count(): boolean {
    const now = performance.now()
    this.#latest = [...this.#latest.filter((at) => now - at < MINUTE), now]
    return this.#latest.length <= MOST_DEATHS_A_MINUTE
  }
}

/** The program that is in the menu bar for us, `resources/MacDesktop.js`. It also hears of sleep, the lock screen and the end of the session. */
class MenuBar extends Emitter<{ 'menu-requested': []; chosen: [id: number]; 'session-ending': [] }> {
  readonly power = new Emitter<PowerEvents>()
  #program: ChildProcess | null = null
  readonly #deaths = new Deaths()
  #icon: unknown = { icon: null }

  constructor(private readonly scriptPath: string) {
    super()
  }

  start(): void {
    const program = spawn('osascript', ['-l', 'JavaScript', this.scriptPath], { stdio: ['pipe', 'pipe', 'inherit'] })
    this.#program = program
    trackChild(program, () => this.stop())
    program.stdin.on('error', () => {})
    program.on('error', (error) => console.warn('[Desktop] no icon in the menu bar:', error.message))
    program.once('exit', () => {
      // The icon may be all that the person sees of us.
      if (this.#program === program && this.#deaths.count()) this.start()
    })
    program.stdout.setEncoding('utf8').on(
      'data',
      byLine((line) => this.#receive(parseJson(line))),
    )
    this.#send(this.#icon)
  }

  stop(): void {
    this.#program?.stdin?.end()
    this.#program = null
  }

  showIcon(image: Bitmap | null, toolTip: string): void {
    const icon = image && {
      tiff: toTiff(image).toString('base64'),
      width: image.width / image.scale,
      height: image.height / image.scale,
    }
    this.#icon = { icon, toolTip }
    this.#send(this.#icon)
  }

  openMenu(menu: MenuEntry[]): void {
    this.#send({ menu })
  }

  /** In ASCII: the program reads whatever has arrived, which may end in the middle of a character. */
  #send(command: unknown): void {
    const toEscape = (character: string) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`
    this.#program?.stdin?.write(`${JSON.stringify(command).replaceAll(/[\u0080-\uffff]/g, toEscape)}\n`)
  }

  #receive(message: unknown): void {
    if (!isRecord(message)) return
    const { event, id } = message
    if (event === 'menu-requested' || event === 'session-ending') this.emit(event)
    else if (event === 'chosen') this.emit(event, Number(id))
    else this.power.emit(event as keyof PowerEvents)
  }
}

/** A click opens the menu, as everywhere in the menu bar. */
class Tray extends MenuTray {
  constructor(
    private readonly menuBar: MenuBar,
    image: Bitmap,
  ) {
    super(image)
    this.stops = [
      menuBar.on('menu-requested', () => menuBar.openMenu(this.takeEntries())),
      menuBar.on('chosen', (id) => this.choose(id)),
    ]
    this.show()
  }

  protected showIcon(icon: TrayIcon | null): void {
    this.menuBar.showIcon(icon?.image ?? null, icon?.toolTip ?? '')
  }
}

/** They carry the name of the script editor, and a click on one tells us nothing. */
async function showNotification({ title, body, silent = false }: NotificationOptions): Promise<void> {
  const script = notificationScript(silent)
  await runProgram('osascript', ['-e', script, '--', title, body], { timeoutMs: PROGRAM_TIMEOUT_MS })
}

const MODIFIERS = { meta: 0x100, shift: 0x200, alt: 0x800, control: 0x1000 }

interface Shortcut {
  keys: string
  onPress(): void
}

/** All of them wait in one process, which is replaced when one is added. */
class Shortcuts {
  readonly #deaths = new Deaths()
  #program: ChildProcess | null = null
  #registered: Shortcut[] = []

  constructor(private readonly keyProgram: string) {}

  async register(accelerator: string, onPress: () => void): Promise<boolean> {
    const chord = parseAccelerator(accelerator, 'darwin')
    const key = macKeyCode(chord.key)
    if (key === null) return false
    const wanted = [...this.#registered, { keys: `${key}:${modifierFlags(chord, MODIFIERS)}`, onPress }]
    const isOurs = await this.#listen(wanted)
    if (isOurs) this.#registered = wanted
    else await this.#listen(this.#registered)
    return isOurs
  }

  unregisterAll(): void {
    this.#registered = []
    this.#stop()
  }

  #stop(): void {
    const program = this.#program
    this.#program = null
    if (program) killChild(program, 'SIGTERM')
  }

  /** Resolves with whether the last of them is ours. */
  #listen(shortcuts: Shortcut[]): Promise<boolean> {
    this.#stop()
    if (shortcuts.length === 0) return Promise.resolve(true)
    const program = spawn(process.execPath, [this.keyProgram, ...shortcuts.map(({ keys }) => keys)], {
      stdio: ['pipe', 'pipe', 'inherit'],
    })
    this.#program = program
    trackChild(program, () => this.#stop())
    return new Promise((resolve) => {
      let answers = 0
      const onLine = byLine((line) => {
        if (/^\d+$/.test(line)) shortcuts[Number(line)]?.onPress()
        else if (++answers === shortcuts.length) resolve(line === 'ours')
      })
      program.stdout.setEncoding('utf8').on('data', onLine)
      program.on('error', () => resolve(false))
      program.on('close', () => {
        resolve(false)
        // One that dies while a shortcut is added is replaced by `register`.
        const isNeeded = this.#program === program && shortcuts === this.#registered
        if (isNeeded && this.#deaths.count()) void this.#listen(shortcuts)
      })
    })
  }
}

/** The keychain has one key of ours. It goes there by the program's input, as anyone can read its arguments. */
async function readKeys(appName: string): Promise<Buffer[]> {
  const names = ['-s', appName, '-a', 'storage-key']
  const options = { timeoutMs: PROGRAM_TIMEOUT_MS }
  const find = () => runProgram('security', ['find-generic-password', ...names, '-w'], options)
  let found = await find()
  if (found.exitCode !== 0) {
    const key = randomBytes(KEY_BYTES).toString('base64')
    const quoted = names.map((name) => `"${name}"`).join(' ')
    await runProgram('security', ['-i'], { ...options, input: `add-generic-password ${quoted} -w "${key}"\n` })
    found = await find()
  }
  const key = Buffer.from(found.stdout.trim(), 'base64')
  return key.length === KEY_BYTES ? [key] : []
}

/** `program` runs until its input ends, which a kill of this process brings about too. */
function holdWhileRunning(program: string, args: string[]): Promise<Release> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] })
    child.once('error', reject)
    child.once('spawn', () => resolve(() => child.stdin.destroy()))
  })
}
