/** What the desktop of Windows offers. It answers in a thread of its own. */
import { AppError, errorMessage } from '@shared/errors'
import { Emitter } from '@shared/events'
import type { Point } from '@shared/geometry'
import { MINUTE } from '@shared/time/durations'
import type {
  Bitmap,
  NotificationOptions,
  PowerEvents,
  ShellDesktop,
  ShellFeature,
  ShellSecrets,
  SleepKind,
} from '../../api'
import type { SystemServices } from '..'
import { modifierFlags, parseAccelerator } from '../keys/accelerator'
import { MenuTray, type TrayIcon } from '../tray/menu-tray'
import type { DesktopThread } from './thread'

const FEATURES: ShellFeature[] = ['tray', 'notifications', 'notification-clicks', 'global-shortcuts']

export function createWindowsServices(thread: DesktopThread, onSessionEnding = () => {}): SystemServices {
  let hasDesktop = false
  let isHeadless = false
  thread.on('session-ending', onSessionEnding)
  return {
    tray: { create: (image) => new Tray(thread, image, () => !isHeadless) },
    shortcuts: new Shortcuts(thread, () => !isHeadless),
    notifications: new Notifications(thread, () => !isHeadless),
    secrets: createSecrets(thread),
    power: followPower(thread),
    sleep: createSleepBlockers(thread),
    otherPrograms: {
      listTitles: () => thread.call('listTitles'),
      listMicrophoneUsers: () => thread.call('listMicrophoneUsers'),
    },
    async start({ headless = false }) {
      isHeadless = headless
      if (headless) return
      await thread.start().then(
        () => {
          hasDesktop = true
        },
        (error) => console.warn('[Desktop] Windows offers no tray and no shortcuts:', errorMessage(error)),
      )
    },
    // Windows seals secrets without a desktop too.
    supports: (feature) => feature === 'secrets' || (hasDesktop && FEATURES.includes(feature)),
    dispose: () => thread.dispose(),
  }
}

class Tray extends MenuTray {
  constructor(
    private readonly thread: DesktopThread,
    image: Bitmap,
    private readonly mayShow: () => boolean,
  ) {
    super(image)
    this.stops = [
      thread.on('tray-activated', () => this.emit('activate')),
      thread.on('tray-menu-requested', (at) => this.#openMenu(at)),
    ]
    this.show()
  }

  protected showIcon(icon: TrayIcon | null): void {
    if (this.mayShow()) this.thread.tell('showTrayIcon', icon)
  }

  #openMenu(at: Point): void {
    this.thread
      .call('openTrayMenu', this.takeEntries(), at)
      .then((chosen) => this.choose(chosen))
      .catch((error) => console.warn('[Desktop] the tray menu failed:', errorMessage(error)))
  }
}

/** They belong to the tray icon, and so does a click: it counts for the latest one. */
class Notifications {
  #onClick: (() => void) | undefined

  constructor(
    private readonly thread: DesktopThread,
    private readonly mayShow: () => boolean,
  ) {
    thread.on('notification-clicked', () => this.#onClick?.())
  }

  async show({ title, body, silent = false, isLast = false, onClick }: NotificationOptions): Promise<void> {
    if (!this.mayShow()) return
    if (isLast) return this.#showInBox(title, body)
    this.#onClick = onClick
    await this.thread.call('showNotification', title, body, silent)
  }

  /** Notifications vanish with the tray icon, which a start that fails may not even have. */
  async #showInBox(title: string, body: string): Promise<void> {
    // The thread alone would not keep the process alive.
    const timer = setInterval(() => {}, MINUTE)
    await this.thread.call('showErrorBox', title, body).finally(() => clearInterval(timer))
  }
}

const MODIFIERS = { alt: 1, control: 2, shift: 4, meta: 8 }
const F1_KEY = 0x70

class Shortcuts {
  readonly #listeners = new Map<number, () => void>()
  #lastId = 0

  constructor(
    private readonly thread: DesktopThread,
    private readonly mayRegister: () => boolean,
  ) {
    thread.on('shortcut', (id) => this.#listeners.get(id)?.())
  }

  async register(accelerator: string, onPress: () => void): Promise<boolean> {
    if (!this.mayRegister()) return false
    const chord = parseAccelerator(accelerator, 'win32')
    const id = ++this.#lastId
    const isOurs = await this.thread.call('registerShortcut', id, modifierFlags(chord, MODIFIERS), keyCodeOf(chord.key))
    if (isOurs) this.#listeners.set(id, onPress)
    return isOurs
  }

  unregisterAll(): void {
    for (const id of this.#listeners.keys()) this.thread.tell('unregisterShortcut', id)
    this.#listeners.clear()
  }
}

/** Knows letters, digits and the function keys. */
function keyCodeOf(key: string): number {
  return /^F\d+$/.test(key) ? F1_KEY + Number(key.slice(1)) - 1 : key.toUpperCase().charCodeAt(0)
}

function createSecrets(thread: DesktopThread): ShellSecrets {
  return {
    isAvailable: () => thread.call('protect', Buffer.from('test')).then(Boolean, () => false),
    encrypt: (text) => thread.call('protect', Buffer.from(text)),
    async decrypt(bytes) {
      try {
        const text = Buffer.from(await thread.call('unprotect', bytes)).toString()
        return { text, shouldReEncrypt: false }
      } catch (error) {
        throw new AppError('DECRYPTION_FAILED', errorMessage(error))
      }
    },
  }
}

function followPower(thread: DesktopThread): Emitter<PowerEvents> {
  const power = new Emitter<PowerEvents>()
  for (const name of ['suspend', 'resume', 'lock-screen', 'unlock-screen'] as const) {
    thread.on(name, () => power.emit(name))
  }
  return power
}

function createSleepBlockers(thread: DesktopThread): ShellDesktop['sleep'] {
  const blockers = new Set<{ kind: SleepKind }>()
  const update = () => {
    const kinds = [...blockers].map(({ kind }) => kind)
    thread.tell('keepAwake', kinds)
  }
  return {
    block(kind) {
      const blocker = { kind }
      blockers.add(blocker)
      update()
      return () => {
        if (blockers.delete(blocker)) update()
      }
    },
  }
}
