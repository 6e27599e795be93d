import type * as z from 'zod'

/** What a worker and its parent may send each other. Both import it, so it imports nothing of either. */
export interface WorkerProtocol<Request, Reply> {
  /** The worker's file is `<name>.worker.ts`. Also the tag of its output in the log. */
  name: string
  requests: z.ZodType<Request>
  replies: z.ZodType<Reply>
}

export function defineWorker<Request, Reply>(protocol: WorkerProtocol<Request, Reply>): WorkerProtocol<Request, Reply> {
  return protocol
}

/** The harness's own first message, which says that the worker listens. */
export const WORKER_BOOTED = 'worker:booted'
