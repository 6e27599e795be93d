/*
 * Imitates the services of a desktop by writing down each request, so that tests can read what was
 * asked and act as the person would. The services share one set of features and consult it at the
 * moment of a call, so support can be switched on or off during a test. Menus can be searched and
 * clicked, and secrets make a round trip through a reversible disguise.
 */
import { Emitter } from '@shared/events'
import type {
  Bitmap,
  MenuItem,
  NotificationOptions,
  PowerEvents,
  ShellDesktop,
  ShellFeature,
  ShellTray,
  SleepKind,
} from '../api'

export class FakeMenu {
  items: MenuItem[] = []

  set(items: MenuItem[]): void {
    this.items = items
  }

  setEnabled(id: string, enabled: boolean): void {
    // Changes the item that was passed to `set` itself, not a copy of it.
    this.find(id).enabled = enabled
  }

  /** Looks through the submenus too. */
  find(idOrLabel: string): MenuItem {
    // An item comes before those in its submenu, so the outer one wins when both have the same
    // label.
    const item = flatten(this.items).find(({ id, label }) => id === idOrLabel || label === idOrLabel)
    if (!item) throw new Error(`The menu has no item "${idOrLabel}"`)
    return item
  }

  click(idOrLabel: string): void {
    const item = this.find(idOrLabel)
    // An item is enabled unless it says otherwise. A click on a disabled one passes silently, as
    // it would on screen.
    if (item.enabled !== false) item.click?.()
  }
}

function flatten(items: MenuItem[]): MenuItem[] {
  // Depth first: a File menu with Open, followed by Edit, gives File, Open, Edit.
  return items.flatMap((item) => [item, ...flatten(item.submenu ?? [])])
}

export class FakeTray extends Emitter<{ activate: []; 'menu-will-show': [] }> implements ShellTray {
  readonly menu = new FakeMenu()
  toolTip = ''
  isDestroyed = false

  constructor(public image: Bitmap) {
    super()
  }

  setImage(image: Bitmap): void {
    this.image = image
  }

  setToolTip(text: string): void {
    this.toolTip = text
  }

  setMenu(items: MenuItem[]): void {
    this.menu.set(items)
  }

  destroy(): void {
    this.isDestroyed = true
  }
}

/**
 * Marks bytes that came from `encrypt`, so that others can be refused.
 */
const SEAL = 'sealed:'

/** Each service keeps what it was asked for in plain fields. */
export function createFakeDesktop(features: Set<ShellFeature>) {
  const tray = {
    current: null as FakeTray | null,
    create(image: Bitmap): FakeTray {
      // Takes the place of an earlier tray without destroying it; a test that needs both has to
      // hold on to the first.
      tray.current = new FakeTray(image)
      return tray.current
    },
  }
  const dock = {
    badge: '',
    setBadge(text: string) {
      dock.badge = text
    },
  }
  const shortcuts = {
    registered: new Map<string, () => void>(),
    // Nothing happens for a combination that was not registered.
    press: (accelerator: string): void => shortcuts.registered.get(accelerator)?.(),
    async register(accelerator: string, onPress: () => void): Promise<boolean> {
      // A second registration of the same combination replaces the first and succeeds as well.
      if (features.has('global-shortcuts')) shortcuts.registered.set(accelerator, onPress)
      return features.has('global-shortcuts')
    },
    unregisterAll: (): void => shortcuts.registered.clear(),
  }
  const notifications = {
    shown: [] as NotificationOptions[],
    async show(options: NotificationOptions) {
      // Without support the notification is dropped and the caller is not told.
      if (features.has('notifications')) notifications.shown.push(options)
    },
  }
  const secrets = {
    shouldReEncrypt: false,
    isAvailable: async () => features.has('secrets'),
    async encrypt(text: string): Promise<Uint8Array> {
      if (!features.has('secrets')) throw new Error('Encryption is not available')
      // Reversed so that the text cannot be read straight from the result: "ab" becomes
      // "ba:delaes".
      return Buffer.from(SEAL + text).reverse()
    },
    async decrypt(bytes: Uint8Array): Promise<{ text: string; shouldReEncrypt: boolean }> {
      // Reversing works in place, so it is done on a copy and the caller's bytes stay as they are.
      const sealed = Buffer.from(bytes).reverse().toString()
      // Bytes without the mark fail just as they do when secrets are not supported.
      if (!features.has('secrets') || !sealed.startsWith(SEAL)) throw new Error('The secret cannot be decrypted')
      return { text: sealed.slice(SEAL.length), shouldReEncrypt: secrets.shouldReEncrypt }
    },
  }
  const outside = {
    urls: [] as string[],
    paths: [] as string[],
    shownInFolder: [] as string[],
    // `void` discards the new length that `push` returns, so the promise carries no value.
    openUrl: async (url: string): Promise<void> => void outside.urls.push(url),
    openPath: async (path: string): Promise<void> => void outside.paths.push(path),
    showItemInFolder: async (path: string): Promise<void> => void outside.shownInFolder.push(path),
  }
  const registration = {
    opensAtLogin: false,
    schemes: [] as string[],
    async setOpenAtLogin(on: boolean) {
      registration.opensAtLogin = on
    },
    setAsHandlerOf: async (scheme: string): Promise<void> => void registration.schemes.push(scheme),
  }
  const sleep = {
    blocked: [] as SleepKind[],
    block(kind: SleepKind) {
      // Two blocks of one kind make two entries, so releasing one still leaves the other.
      sleep.blocked.push(kind)
      return () => void sleep.blocked.splice(sleep.blocked.indexOf(kind), 1)
    },
  }
  const menu = new FakeMenu()
  const power = new Emitter<PowerEvents>()
  return {
    tray,
    menu,
    dock,
    shortcuts,
    notifications,
    secrets,
    power,
    sleep,
    outside,
    registration,
  } satisfies ShellDesktop
}
