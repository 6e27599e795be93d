/** Lets AI apps read the account's recordings, over the Model Context Protocol. A key of the person opens it. */

import { findKeyOwner } from '@cloud/areas/api-keys/keys'
import { searchLibrary } from '@cloud/areas/search/search'
import { isPrivate } from '@cloud/areas/transcripts/access'
import { getListedTranscript, getTranscript, listTranscripts } from '@cloud/areas/transcripts/transcripts'
import { openRouter } from '@cloud/http/router'
import { intro } from '@cloud/pages/markup'
import { renderPage } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import type { Store } from '@cloud/store/store'
import { MCP_PATH } from '@shared/cloud/api-keys'
import { SEARCH_MAX_LENGTH } from '@shared/cloud/search'
import { exportContentOf } from '@shared/export/content'
import { turns } from '@shared/export/turns'
import { parseJson } from '@shared/json'
import { clockText } from '@shared/time/clock'
import { html } from 'hono/html'
import * as z from 'zod'

/**
 * The first entry doubles as the fallback, so the newest must stay in front. A client that asks
 * for '2024-11-05' gets that version back; one that asks for '2023-01-01' is offered '2025-06-18'.
 */
const PROTOCOL_VERSIONS = ['2025-06-18', '2025-03-26', '2024-11-05']
/**
 * A larger limit is refused, not cut down: asking for 51 gives an error text that the AI app can
 * read.
 */
const MOST_LISTED = 50

/**
 * `id` may be absent, which marks a notification, but an `id` of null fails the check. `params`
 * defaults to an empty object, so the handlers can read its fields without a test.
 */
const call = z.object({
  jsonrpc: z.literal('2.0'),
  id: z.union([z.string(), z.number()]).optional(),
  method: z.string(),
  params: z.record(z.string(), z.unknown()).default({}),
})

/** Each request is answered by itself: no session, and no stream. */
export const connectorRoutes = openRouter()
  .get(MCP_PATH, (c) => c.body(null, 405, { Allow: 'POST' }))
  .post(MCP_PATH, async (c) => {
    const { store } = c.var
    const user = findKeyOwner(store, c.req.header('Authorization'))
    if (!user) {
      const error = 'Create an API key in Quorvel, under Connected apps, and send it as a bearer token.'
      return c.json({ error }, 401, { 'WWW-Authenticate': 'Bearer' })
    }
    // The body is read only once the key has named a user. A request that fails here is answered
    // with a null id, because its own id could not be read.
    const request = call.safeParse(parseJson(await c.req.text()))
    if (!request.success) return c.json(failure(null, -32600, 'This is not a request of the protocol'), 400)
    const { id, method, params } = request.data
    // A notification gets no answer.
    if (id === undefined) return c.body(null, 202)
    if (method === 'initialize') {
      const asked = PROTOCOL_VERSIONS.find((version) => version === params.protocolVersion)
      return c.json(
        success(id, {
          protocolVersion: asked ?? PROTOCOL_VERSIONS[0],
          capabilities: { tools: {} },
          serverInfo: { name: 'Quorvel', version: '1' },
        }),
      )
    }
    if (method === 'ping') return c.json(success(id, {}))
    if (method === 'tools/list') {
      // `run` stays behind, as only the describing fields go out. With `io: 'input'` a field that
      // has a default, such as `limit`, is listed as optional; the output form would call it
      // required. The read-only hint is fixed for the whole list, so a tool that writes could not
      // simply be added to it.
      const tools = TOOLS.map(({ name, description, input }) => ({
        name,
        description,
        inputSchema: z.toJSONSchema(z.object(input), { io: 'input' }),
        annotations: { readOnlyHint: true },
      }))
      return c.json(success(id, { tools }))
    }
    if (method !== 'tools/call') return c.json(failure(id, -32601, `There is no method ${method}`))
    const tool = TOOLS.find(({ name }) => name === params.name)
    if (!tool) return c.json(failure(id, -32602, 'There is no such tool'))
    // Arguments may be left out altogether: `list_recordings` then runs with its default limit of
    // 20.
    const input = z.object(tool.input).safeParse(params.arguments ?? {})
    // Null stands for two failures, bad input and a recording that is not there, and
    // `input.success` tells them apart. Both go out as a result with `isError`, not as a protocol
    // error, so that the model sees the text and can try again.
    const text = input.success ? tool.run(store, user.id, input.data) : null
    const problem = input.success ? 'There is no such recording.' : z.prettifyError(input.error)
    return c.json(success(id, { content: [{ type: 'text', text: text ?? problem }], isError: text === null }))
  })

/** Where the settings lead whoever does not know how to add a connector. */
export const connectorHelpPage = openRouter().get('/integrations/claude/', (c) => {
  const { t } = getWords(c)
  const title = t('connectorTitle')
  return renderPage(
    c,
    title,
    html`${intro(title, t('connectorLead'))}
      <ol>
        <li>${t('connectorKey')}</li>
        <li>${t('connectorAddress')}</li>
        <li>${t('connectorAdd')}</li>
      </ol>
      <p class="note">${t('connectorNote')}</p>`,
  )
})

const success = (id: string | number, result: object) => ({ jsonrpc: '2.0', id, result })
const failure = (id: string | number | null, code: number, message: string) => ({
  jsonrpc: '2.0',
  id,
  error: { code, message },
})

interface Tool {
  name: string
  description: string
  /**
   * Kept as a bare shape because it is wrapped twice: once to publish the JSON schema, once to
   * check the arguments before `run` gets them.
   */
  input: z.ZodRawShape
  /** Null when what was asked for is not there. */
  run(store: Store, userId: string, input: Record<string, unknown>): string | null
}

const TOOLS: Tool[] = [
  {
    name: 'list_recordings',
    description: 'Lists the newest recordings: id, date, title and a summary in one sentence.',
    input: { limit: z.int().min(1).max(MOST_LISTED).default(20) },
    // The limit is applied after private recordings are dropped. If 3 of the newest 20 were
    // private, limiting first would return 17. An empty list joins to an empty string, which the
    // last line turns into a sentence.
    run: (store, userId, { limit }) =>
      listTranscripts(store, userId, { limit: -1 })
        .filter((listed) => !isPrivate(listed))
        .slice(0, Number(limit))
        .map(({ id, createdAt, fileName, oneLinerSummary }) =>
          [id, createdAt, fileName, oneLinerSummary].filter(Boolean).join(' | '),
        )
        .join('\n') || 'There are no recordings.',
  },
  {
    name: 'search_recordings',
    description: 'Finds recordings by words in their title, summary or transcript. Returns JSON with their ids.',
    input: { query: z.string().min(1).max(SEARCH_MAX_LENGTH) },
    run: (store, userId, { query }) =>
      JSON.stringify(searchLibrary(store, userId, String(query), { limit: 20, withMoments: true, forAi: true })),
  },
  {
    name: 'read_recording',
    description: 'Returns the summary and the whole transcript of a recording, with times and speakers.',
    input: { id: z.string().min(1) },
    run(store, userId, { id }) {
      const listed = getListedTranscript(store, userId, String(id))
      // A private recording yields the same null as an unknown id, so the reply does not reveal
      // that it exists. Its transcript is not even loaded.
      const transcript = listed && !isPrivate(listed) && getTranscript(store, userId, listed.id)
      if (!transcript) return null
      const content = exportContentOf(transcript, transcript.fileName)
      // The start is compared with null because 0 is a valid time: a plain truth test would drop
      // the time of a turn at the very beginning.
      const lines = turns(content).map(({ start, speaker, text }) =>
        [start !== null && `[${clockText(start)}]`, speaker && `${speaker}:`, text].filter(Boolean).join(' '),
      )
      return [`# ${transcript.fileName}`, content.summary, lines.join('\n')].filter(Boolean).join('\n\n')
    },
  },
]
