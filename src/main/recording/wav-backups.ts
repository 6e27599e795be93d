import { constants } from 'node:fs'
import { copyFile, link } from 'node:fs/promises'
import { runInBackground } from '@main/background'
import type { Service } from '@main/lifecycle'
import { watchDocument } from '@main/window/document-loss'
import { createLogger } from '@node/log'
import { AppError } from '@shared/errors'
import type { Unsubscribe } from '@shared/events'
import type { ShellPage } from '@shell/api'
import { holdUnsavedSound } from './unsaved-sound'
import { findWavWithSound } from './wav/files'
import { repairOrphanWavHeader } from './wav/header'
import { watchForStalls } from './wav/stall-reports'
import type { WavWriterStallWatchdog } from './wav/stall-watchdog'
import { WavWriter } from './wav/writer'

const log = createLogger('Recording')

interface OpenBackup {
  writer: WavWriter
  watchdog: WavWriterStallWatchdog
  stopWatchingPage: Unsubscribe
}

/** The WAV backups that are being written, one for each page, and the way for other areas to get a finished one. */
export class WavBackups implements Service {
  readonly #open = new Map<ShellPage, OpenBackup>()
  readonly #closing = new Set<Promise<void>>()
  readonly #sessionsWithGaps = new Set<string>()

  constructor(readonly folder: string) {}

  /** Finalises what the page was writing before. Returns the file's path. */
  start(page: ShellPage, sessionId: string, sampleRate: number): string {
    const writingPage = this.pageWriting(sessionId)
    if (writingPage && writingPage !== page) throw new AppError('BUSY', `Another window records ${sessionId}`)
    const continued = writingPage && this.writerOf(page)
    if (continued) return continued.getFilePath()

    runInBackground('[Recording] finalising a replaced WAV backup', () => this.finalize(page))
    const writer = this.#createWriter(page, sessionId, sampleRate)
    const onLoss = () => runInBackground('[Recording] closing the WAV backup of a lost page', () => this.close(page))
    this.#open.set(page, {
      writer,
      watchdog: watchForStalls(sessionId, this.folder),
      stopWatchingPage: watchDocument(page, onLoss),
    })
    return writer.getFilePath()
  }

  /** Does nothing for a page without a writer. Throws when the write fails; the writer stays open. */
  append(page: ShellPage, pcm: Uint8Array): void {
    const backup = this.#open.get(page)
    if (!backup) return
    backup.watchdog.noteChunkReceived(pcm.length)
    const startedAt = performance.now()
    try {
      backup.writer.appendChunk(pcm)
    } catch (error) {
      this.#noteGap(page, backup.writer.sessionId)
      if (backup.watchdog.noteAppendError(error))
        log.warn('main: WAV backup append failed (first this session):', error)
      throw error
    }
    backup.watchdog.noteWrite(pcm.length, performance.now() - startedAt)
  }

  finalize(page: ShellPage): Promise<void> {
    return this.#release(page, (writer) => writer.finalize())
  }

  /** The file stays `active-…` and is offered for recovery. */
  close(page: ShellPage): Promise<void> {
    return this.#release(page, (writer) => writer.close())
  }

  writerOf(page: ShellPage): WavWriter | null {
    return this.#open.get(page)?.writer ?? null
  }

  pageWriting(sessionId: string): ShellPage | null {
    return [...this.#open].find(([, { writer }]) => writer.sessionId === sessionId)?.[0] ?? null
  }

  /** A write has failed, so the file is silent in places or lacks its end. Known until the application quits. */
  hasGaps(sessionId: string): boolean {
    return this.#sessionsWithGaps.has(sessionId)
  }

  /** The session's file as it is now: while it is written, its header has no sizes. Null when it holds no sound. */
  pathOf(sessionId: string): string | null {
    return findWavWithSound(this.folder, sessionId, this.pageWriting(sessionId) ? 'active' : 'completed')
  }

  /** Finalises the session's writer if it is still open. Returns the file with a right header, or null without sound. */
  async finish(sessionId: string): Promise<string | null> {
    const page = this.pageWriting(sessionId)
    if (page) await this.finalize(page).catch((error) => log.warn('main: WAV backup could not be finalised:', error))
    const path = this.pathOf(sessionId)
    return path && (await repairOrphanWavHeader(path)).ok ? path : null
  }

  /** Like `finish`, and gives the file a second name that outlives the backup's deletion. False without sound. */
  async linkFinished(sessionId: string, target: string): Promise<boolean> {
    const path = await this.finish(sessionId)
    // Another drive, or a file system without hard links.
    if (path) await link(path, target).catch(() => copyFile(path, target, constants.COPYFILE_EXCL))
    return path !== null
  }

  async stop(): Promise<void> {
    await Promise.allSettled([...[...this.#open.keys()].map((page) => this.finalize(page)), ...this.#closing])
  }

  /** The page records on without a backup when this throws. */
  #createWriter(page: ShellPage, sessionId: string, sampleRate: number): WavWriter {
    try {
      return new WavWriter(this.folder, sessionId, sampleRate)
    } catch (error) {
      this.#noteGap(page, sessionId)
      throw error
    }
  }

  #noteGap(page: ShellPage, sessionId: string): void {
    this.#sessionsWithGaps.add(sessionId)
    holdUnsavedSound(sessionId, page)
  }

  /** The page's slot is free before anything is awaited, so its next writer can follow at once. */
  async #release(page: ShellPage, end: (writer: WavWriter) => Promise<void>): Promise<void> {
    const backup = this.#open.get(page)
    if (!backup) return
    this.#open.delete(page)
    backup.stopWatchingPage()
    backup.watchdog.stop()
    const closing = end(backup.writer)
    this.#closing.add(closing)
    await closing.finally(() => this.#closing.delete(closing))
  }
}
