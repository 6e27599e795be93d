import type { ShellPage } from '@shell/api'
import { watchDocument } from './document-loss'

/** The pages that listen to a push. One page may listen several times; a reload takes all its listeners with it. */
export class Subscribers {
  readonly #counts = new Map<ShellPage, number>()

  add(page: ShellPage): void {
    if (!this.#counts.has(page)) watchDocument(page, () => this.#counts.delete(page))
    this.#counts.set(page, (this.#counts.get(page) ?? 0) + 1)
  }

  remove(page: ShellPage): void {
    const count = this.#counts.get(page)
    if (count) this.#counts.set(page, count - 1)
  }

  has(page: ShellPage): boolean {
    return Boolean(this.#counts.get(page))
  }

  pages(): ShellPage[] {
    return [...this.#counts.keys()].filter((page) => this.has(page))
  }
}
