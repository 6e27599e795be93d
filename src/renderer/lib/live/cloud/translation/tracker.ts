/*
 * Joins the translated pieces of a turn into one text, kept by turn order until `reset`.
 */
import type { TranslationFrame } from '@shared/cloud/relay'
import type { Translations } from './captions'

export function isTranslationFrame(frame: object): frame is TranslationFrame {
  return 'final_text' in frame
}

/** Collects the translated pieces of each turn. */
export class CloudTranslationTracker {
  #translations: Translations = {}

  get translations(): Translations {
    return this.#translations
  }

  /** Returns the new snapshot, or null when nothing changed. */
  push({ final_text: piece }: { final_text?: unknown }, turnOrder: number | null): Translations | null {
    if (turnOrder === null || typeof piece !== 'string' || !piece.trim()) return null
    // 'Hallo ' and then ' Welt' give 'Hallo Welt': pieces are trimmed and joined by one space.
    const text = `${this.#translations[turnOrder] ?? ''} ${piece.trim()}`.trim()
    // A new object each time, so snapshots handed out earlier stay as they were.
    this.#translations = { ...this.#translations, [turnOrder]: text }
    return this.#translations
  }

  reset(): void {
    this.#translations = {}
  }
}
