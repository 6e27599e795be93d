import { removeSession, type StoredSession, saveSession } from '@renderer/lib/session/stored-session'
import type { User } from '@supabase/auth-js'
import { onTestFinished, vi } from 'vitest'

export type CloudAnswer = (request: Request) => Response | Promise<Response>

export const REFRESH = 'POST /auth/v1/token?grant_type=refresh_token'

export const json =
  (body: unknown, status = 200): CloudAnswer =>
  () =>
    Response.json(body, { status })

export const unreachable: CloudAnswer = () => Promise.reject(new TypeError('Failed to fetch'))

/** A session as the sign-in service sends it. Its tokens are `access-<name>` and `refresh-<name>`. */
export function sessionReply(name: string, userId = 'mara') {
  const user = { id: userId, email: `${userId}@example.com` } as User
  return { access_token: `access-${name}`, refresh_token: `refresh-${name}`, expires_in: 3600, user }
}

/** Stores a session whose tokens are `access-first` and `refresh-first`. */
export async function storeSession({ userId = 'mara', secondsLeft = 3600 } = {}): Promise<StoredSession> {
  const session = { ...sessionReply('first', userId), expires_at: Date.now() / 1000 + secondsLeft }
  await saveSession(session)
  return session
}

/** As much of `XMLHttpRequest` as an upload to storage uses, so that it gets its answer like any other request. */
class UploadOverFetch {
  status = 0
  upload = { onprogress(_progress: { loaded: number }) {} }
  onloadend = () => {}
  #target = { method: '', url: '' }
  #sentHeaders = new Headers()
  #headers = new Headers()

  open = (method: string, url: string) => Object.assign(this.#target, { method, url })
  setRequestHeader = (name: string, value: string) => this.#sentHeaders.set(name, value)
  abort = () => this.onloadend()
  getResponseHeader = (name: string) => this.#headers.get(name)
  send = async (body: Blob | ArrayBuffer) => {
    const { url, method } = this.#target
    const reply = await fetch(url, { method, headers: this.#sentHeaders, body }).catch(() => Response.error())
    if (reply.status) this.upload.onprogress({ loaded: new Blob([body]).size })
    this.status = reply.status
    this.#headers = reply.headers
    this.onloadend()
  }
}

/**
 * The network of one page test. A route is a method and the beginning of a path, `/api/v1/protected` left out:
 * `GET /transcripts`, of which the longest that fits answers. What has no answer gets a 418. The stored session ends with
 * the test.
 */
export function fakeCloud() {
  const answers = new Map<string, CloudAnswer[]>()
  const received: { route: string; request: Request }[] = []

  const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, options) => {
    const request = new Request(address, options)
    const { pathname, search } = new URL(request.url)
    const route = `${request.method} ${pathname.replace('/api/v1/protected', '')}${search}`
    received.push({ route, request })
    const fitting = [...answers].filter(([beginning]) => route.startsWith(beginning))
    const [, queue = []] = fitting.sort(([a], [b]) => b.length - a.length)[0] ?? []
    const answer = (queue.length > 1 ? queue.shift() : queue[0]) ?? json({ error: 'No answer' }, 418)
    return answer(request)
  })
  const uploads = vi.spyOn(globalThis, 'XMLHttpRequest').mockImplementation(UploadOverFetch as never)
  onTestFinished(async () => {
    await removeSession('signed-out')
    network.mockRestore()
    uploads.mockRestore()
  })

  return {
    /** One answer after the other; the last one stays. */
    answer: (route: string, ...inTurn: CloudAnswer[]) => void answers.set(route, inTurn),
    requestsOf: (route = '') => received.filter((each) => each.route.startsWith(route)).map(({ request }) => request),
  }
}
