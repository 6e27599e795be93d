import { clip, type SaveMediaFailure, type SaveMediaProgress } from '@bridge/namespaces/clip'
import { safeSend } from '@main/window/push'
import { refusal } from '@shared/results'
import type { ShellPage } from '@shell/api'
import { toSaveMediaFailure } from './error'

export interface SaveMediaJob {
  signal: AbortSignal
  report(phase: SaveMediaProgress['phase'], percent: number): void
}

/** The files that are being made for pages, by the ids that the pages gave them. */
export class SaveMediaJobs {
  readonly #running = new Map<string, { controller: AbortController; ended: Promise<unknown> }>()

  /** Reports to the page each time the percent or the phase changes. Never rejects. */
  async run<Reply extends { ok: true }>(
    page: ShellPage,
    jobId: string,
    work: (job: SaveMediaJob) => Promise<Reply>,
  ): Promise<Reply | SaveMediaFailure> {
    if (this.#running.has(jobId)) return refusal('bad_input', 'A job with this id is running already.')
    const controller = new AbortController()
    const { signal } = controller
    let last = ''
    const report: SaveMediaJob['report'] = (phase, percent) => {
      const next = `${phase} ${percent}`
      if (next !== last && !signal.aborted) safeSend(page, clip.onProgress, { jobId, phase, percent })
      last = next
    }
    const working = work({ signal, report }).catch((error: unknown) => toSaveMediaFailure(error, signal))
    this.#running.set(jobId, { controller, ended: working })
    try {
      return await working
    } finally {
      this.#running.delete(jobId)
    }
  }

  cancel(jobId: string): boolean {
    const job = this.#running.get(jobId)
    job?.controller.abort()
    return job !== undefined
  }

  /** At quit. Resolves when no half-written file is left. */
  async stop(): Promise<void> {
    const jobs = [...this.#running.values()]
    for (const { controller } of jobs) controller.abort()
    await Promise.all(jobs.map(({ ended }) => ended))
  }
}
