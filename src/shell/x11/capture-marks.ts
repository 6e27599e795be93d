import { CAPTURED_SCREEN_NAME } from '../browser/switches'
import type { Atoms } from './atoms'
import type { X11Connection } from './connection'
import { listWindows } from './window-list'

const PREFIX = '[shell-capture'
const MARKS = /\[shell-capture[^\]]*\]/g
const LONGEST_TITLE_WORDS = 1024
const SPOILED_SCREEN_NAME = CAPTURED_SCREEN_NAME.replace(' ', ` ${PREFIX}]`)

/** The browser, started with this in a switch, picks the window by itself whose title has it. */
export function createCaptureMark(secret: string): string {
  return `${PREFIX}-${secret}]`
}

/**
 * Writes into the titles of other programs' windows for the moment in which the browser reads them. It reads the old
 * property, which panels show only for programs without the newer one, so hardly anybody sees it. A mark can be
 * removed without knowing the title before it: also after `kill -9`, and when the program has changed its title since.
 */
export class CaptureMarks {
  constructor(
    private readonly x11: X11Connection,
    private readonly atoms: Atoms,
    private readonly mark: string,
  ) {}

  /**
   * Until the returned function is called, the browser picks this window by itself, or the only screen for null.
   * Rejects when the window has gone.
   */
  async add(window: number | null): Promise<() => Promise<unknown>> {
    if (window !== null) await this.#rewrite(window, (title) => title + this.mark)
    // The browser would also pick a window that is titled like the screen in its list.
    const others = (await this.#listWindows()).filter((id) => id !== window)
    const spoil = (title: string) => title.replaceAll(CAPTURED_SCREEN_NAME, SPOILED_SCREEN_NAME)
    await Promise.all(others.map((id) => this.#rewrite(id, spoil).catch(() => {})))
    return () => this.#clean(window === null ? others : [window, ...others])
  }

  /** Removes what an earlier run has left. */
  async cleanAll(): Promise<void> {
    await this.#clean(await this.#listWindows())
  }

  async #listWindows(): Promise<number[]> {
    return (await listWindows(this.x11, this.atoms)).map(({ id }) => id)
  }

  #clean(windows: number[]): Promise<unknown> {
    const clean = (title: string) => title.replace(MARKS, '')
    return Promise.all(windows.map((id) => this.#rewrite(id, clean).catch(() => {})))
  }

  /** Leaves the title's encoding alone. */
  async #rewrite(window: number, change: (title: string) => string): Promise<void> {
    const { x11, atoms } = this
    const property = await x11.request<{ type: number; data: Buffer }>(
      'GetProperty',
      ...[0, window, atoms.WM_NAME, 0, 0, LONGEST_TITLE_WORDS],
    )
    const before = property.data.toString('latin1')
    const after = change(before)
    if (after === before) return
    const data = Buffer.from(after, 'latin1')
    if (after) await x11.request('ChangeProperty', 0, window, atoms.WM_NAME, property.type || atoms.STRING, 8, data)
    else await x11.request('DeleteProperty', window, atoms.WM_NAME)
  }
}
