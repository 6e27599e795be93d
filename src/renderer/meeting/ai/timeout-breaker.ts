import { addBreadcrumb } from '@renderer/lib/errors/reporting'
import { MINUTE } from '@shared/time/durations'

const LOCAL_TIMEOUT_BREAKER_THRESHOLD = 2
const LOCAL_TIMEOUT_BACKOFF_MS = [5 * MINUTE, 10 * MINUTE] as const

/** Gives a computer that is too slow for a repeated scan some rest. */
export class LocalTimeoutBreaker {
  private consecutiveLocalTimeouts = 0
  private skipLocalUntil = 0

  /** `category` is that of the breadcrumbs. */
  constructor(
    private readonly category: string,
    private readonly now = Date.now,
  ) {}

  recordLocalTimeout(modelId: string): void {
    const step = ++this.consecutiveLocalTimeouts - LOCAL_TIMEOUT_BREAKER_THRESHOLD
    if (step < 0) return
    const backoffMs = LOCAL_TIMEOUT_BACKOFF_MS[step === 0 ? 0 : 1]
    this.skipLocalUntil = this.now() + backoffMs
    const description = 'consecutive local timeouts tripped the breaker; skipping local path'
    addBreadcrumb({
      category: this.category,
      level: 'warning',
      message: 'local_breaker_opened',
      data: { description, modelId, consecutiveTimeouts: this.consecutiveLocalTimeouts, backoffMs },
    })
  }

  recordLocalAnswer(): void {
    this.consecutiveLocalTimeouts = 0
  }

  /** While it is open, scans leave the on-device model alone. The first call after that time closes it. */
  breakerOpen(modelId: string): boolean {
    if (this.skipLocalUntil <= 0) return false
    if (this.now() < this.skipLocalUntil) return true
    const description = 'consecutive-timeout backoff window elapsed; retrying local path'
    addBreadcrumb({
      category: this.category,
      level: 'info',
      message: 'local_breaker_closed',
      data: { description, modelId, priorConsecutiveTimeouts: this.consecutiveLocalTimeouts },
    })
    this.consecutiveLocalTimeouts = 0
    this.skipLocalUntil = 0
    return false
  }
}
