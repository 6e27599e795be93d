import type { Listenable, Unsubscribe } from '@shared/events'
import type { Size } from '@shared/geometry'

/** Premultiplied BGRA, `scale` pixels to a point. */
export interface Bitmap extends Size {
  pixels: Uint8Array
  scale: number
}

export interface MenuItem {
  id?: string
  type?: 'separator'
  role?: string
  label?: string
  /** Such as `CommandOrControl+Shift+R`. */
  accelerator?: string
  enabled?: boolean
  submenu?: MenuItem[]
  click?(): void
}

export interface ShellTray extends Listenable<{ activate: []; 'menu-will-show': [] }> {
  setImage(image: Bitmap): void
  setToolTip(text: string): void
  setMenu(items: MenuItem[]): void
  destroy(): void
}

export interface NotificationOptions {
  title: string
  body: string
  iconPath?: string
  silent?: boolean
  /** The application ends next. On Windows the person then gets a message box, and the promise waits for their click. */
  isLast?: boolean
  onClick?(): void
}

export interface ShellSecrets {
  isAvailable(): Promise<boolean>
  encrypt(text: string): Promise<Uint8Array>
  decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }>
}

export interface PowerEvents {
  suspend: []
  resume: []
  'lock-screen': []
  'unlock-screen': []
}

/** `display` keeps the screen on, `system` keeps the computer from suspending. */
export type SleepKind = 'display' | 'system'

export interface MicrophoneUser {
  program: string
  /** In the system's own count; 0 while it listens. */
  stoppedAt: bigint
}

/** What other programs of this person do. Asking starts no program. */
export interface OtherPrograms {
  /** Of their windows. */
  listTitles(): Promise<string[]>
  /** Every program that has ever used the microphone. */
  listMicrophoneUsers(): Promise<MicrophoneUser[]>
}

/** What the desktop around the windows offers. */
export interface ShellDesktop {
  readonly tray: { create(image: Bitmap): ShellTray }
  /** A menu bar where the system has one; elsewhere only its keys work. */
  readonly menu: { set(items: MenuItem[]): void; setEnabled(id: string, enabled: boolean): void }
  readonly dock: { setBadge(text: string): void }
  readonly shortcuts: {
    /** False when another program holds the keys, or the system has no global shortcuts. */
    register(accelerator: string, onPress: () => void): Promise<boolean>
    unregisterAll(): void
  }
  readonly notifications: { show(options: NotificationOptions): Promise<void> }
  readonly secrets: ShellSecrets
  readonly power: Listenable<PowerEvents>
  /** A blocker ends with this process at the latest. One that the desktop refuses is only logged. */
  readonly sleep: { block(kind: SleepKind, reason: string): Unsubscribe }
  /** Hands things to other programs, unchecked: callers guard what comes from outside. */
  readonly outside: {
    openUrl(url: string): Promise<void>
    openPath(path: string): Promise<void>
    showItemInFolder(path: string): Promise<void>
  }
  /** Only Windows tells. */
  readonly otherPrograms?: OtherPrograms
  readonly registration: {
    setOpenAtLogin(on: boolean): Promise<void>
    setAsHandlerOf(scheme: string): Promise<void>
  }
}
