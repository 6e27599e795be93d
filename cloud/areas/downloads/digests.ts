/** Asks the publisher for a digest that our catalogue lacks, and stores the reply. */
import { setTimeout as delay } from 'node:timers/promises'
import { getServiceValue, setServiceValue } from '@cloud/store/service-values'
import type { Store } from '@cloud/store/store'
import { errorMessage } from '@shared/errors'
import { parseJson } from '@shared/json'
import { type OfflineModelEntry, offlineModelEntrySchema } from '@shared/models/catalogue'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { CatalogueEntry } from './manifest'

const TIMEOUT_MS = 10 * SECOND
const WAIT_MS = 1.5 * SECOND
const RETRY_AFTER_MS = 5 * MINUTE

const resolvedSchema = offlineModelEntrySchema.pick({ url: true, size_bytes: true, sha256: true })

export class DigestResolver {
  readonly #askedAt = new Map<string, number>()

  constructor(
    private readonly hub: string | undefined,
    private readonly waitMs = WAIT_MS,
  ) {}

  /**
   * The entries whose digest is known. The publisher is asked only now, so that a start contacts nobody. A reply that
   * comes after `waitMs` counts for the next call.
   */
  async complete(store: Store, entries: CatalogueEntry[]): Promise<OfflineModelEntry[]> {
    const asked = entries.filter((entry) => !withDigest(store, entry)).map((entry) => this.#ask(store, entry))
    await Promise.race([Promise.all(asked), delay(this.waitMs, undefined, { ref: false })])
    return entries.flatMap((entry) => withDigest(store, entry) ?? [])
  }

  async #ask(store: Store, { id, url }: CatalogueEntry): Promise<void> {
    if (!this.hub || Date.now() - (this.#askedAt.get(url) ?? 0) <= RETRY_AFTER_MS) return
    this.#askedAt.set(url, Date.now())
    try {
      setServiceValue(store, `digest:${url}`, JSON.stringify(await askHub(this.hub, url)))
    } catch (error) {
      console.warn(`[Cloud] ${id} is not offered yet: ${errorMessage(error)}`)
    }
  }
}

function withDigest(store: Store, entry: CatalogueEntry): OfflineModelEntry | null {
  if (entry.sha256) return { ...entry, sha256: entry.sha256 }
  const stored = resolvedSchema.safeParse(parseJson(getServiceValue(store, `digest:${entry.url}`) ?? ''))
  return stored.success ? { ...entry, ...stored.data } : null
}

/** The redirect itself carries the digest; the `etag` behind it is another hash. */
async function askHub(hub: string, url: string) {
  const { status, headers } = await fetch(hub + new URL(url).pathname, {
    method: 'HEAD',
    redirect: 'manual',
    headers: { 'Accept-Encoding': 'identity' },
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
  const commit = headers.get('x-repo-commit') ?? ''
  const resolved = resolvedSchema.safeParse({
    // Publishers replace files under the same name, so the digest holds for this commit only.
    url: url.replace('/resolve/main/', `/resolve/${commit}/`),
    size_bytes: Number(headers.get('x-linked-size')),
    sha256: headers.get('x-linked-etag')?.replaceAll('"', ''),
  })
  if (!resolved.success || !/^[0-9a-f]{40}$/.test(commit)) throw new Error(`no digest in a reply of status ${status}`)
  return resolved.data
}
