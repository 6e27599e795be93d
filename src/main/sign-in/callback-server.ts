/** The loopback server to which the browser returns from a sign-in. One attempt, one server. */
import { once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { getMainStringsLocale, mainText } from '@main/strings'
import { createLogger } from '@node/log'
import { isFromAnotherUser } from '@node/peer-user'
import { errorCode } from '@shared/errors'
import { escapeHtml } from '@shared/text/escape-html'
import { SECOND } from '@shared/time/durations'
import { type Attempt, belongsToOpenAttempt, handleOAuthTokens, openAttempt } from './attempt'

const log = createLogger('OAuth Server')

/** Registered with the sign-in service as an allowed redirect. */
export const CALLBACK_PORT = 47821

const CALLBACK_PATH = '/auth/callback'
/**
 * The script of the relay page posts here and reads JSON; a form post to `CALLBACK_PATH` gets a
 * page instead.
 */
const TOKEN_PATH = '/auth/token'
const MAX_BODY_BYTES = 64 * 1024
/**
 * How long the server goes on accepting requests after its attempt has ended.
 */
const LAST_ANSWER_MS = 2 * SECOND

/**
 * Kept so that the next start can close it. It is not cleared when the server closes by itself;
 * closing it again does no harm.
 */
let latest: Server | null = null

/**
 * `relay` matches none of the endings, so its page starts with every section hidden and its script
 * reveals one.
 */
type CallbackPage = { kind: 'relay'; to: string } | { kind: 'signed-in' | 'failed' | 'stale' }

/**
 * Listens first and opens the attempt second, because the redirect address needs the actual port.
 * If listening fails, the promise rejects and no new attempt is opened.
 */
export async function startOAuthCallbackServer(): Promise<Attempt> {
  // Before the new server listens, so that the old one does not hold `CALLBACK_PORT`.
  if (latest) close(latest)
  const server = createServer((request, response) => {
    // A connection that is kept would outlive the server.
    response.setHeader('Connection', 'close')
    // Any failure of `answer` ends here, an oversized body included. The connection is cut, so the
    // browser is not left waiting.
    answer(request, response).catch((error: unknown) => {
      log.warn('Failed to parse POST body:', error)
      response.destroy()
    })
  }).unref()
  const origin = await listen(server).catch((error: unknown) => {
    log.error('Failed to start:', error)
    throw error
  })
  latest = server
  // This also ends the attempt before it, and with that whatever waits on its `ended`.
  const attempt = openAttempt(origin + CALLBACK_PATH)
  // Not `closeAllConnections`: on a busy computer the last page may still be on its way to the person.
  void attempt.ended.then(() => setTimeout(() => server.close(), LAST_ANSWER_MS).unref())
  return attempt
}

/**
 * Resolves to the origin with the port in use, which differs from `CALLBACK_PORT` after the
 * fallback.
 */
function listen(server: Server): Promise<string> {
  const listenOn = async (port: number, logLine: string) => {
    // `once` rejects if `error` is emitted first, which is how a taken port reaches the `catch`
    // below.
    await once(server.listen(port, '127.0.0.1'), 'listening')
    const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    log.info(logLine, origin)
    return origin
  }
  return listenOn(CALLBACK_PORT, 'Listening on').catch((error: unknown) => {
    // Windows reserves ports for its virtual machines, and refuses those in the second way.
    if (!['EADDRINUSE', 'EACCES'].includes(errorCode(error) ?? '')) throw error
    log.info(`Port ${CALLBACK_PORT} in use, trying random port as fallback`)
    // Port 0 lets the system choose a free one. A failure of this second try goes to the caller.
    return listenOn(0, 'Fallback listening on')
  })
}

/**
 * Cuts requests in progress too, unlike the delayed close at the end of an attempt: a newer
 * attempt has taken over.
 */
function close(server: Server): void {
  server.close()
  server.closeAllConnections()
}

/**
 * Path, user and state are checked before the body is read, so a refused request costs no
 * buffering.
 */
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(request.url ?? '', 'http://127.0.0.1')
  if (url.pathname !== CALLBACK_PATH && url.pathname !== TOKEN_PATH) return void response.writeHead(404).end()
  // The address stands in the browser's arguments, which every user of this computer can read.
  if (isFromAnotherUser(request.socket) || !belongsToOpenAttempt(url)) {
    return sendPage(response, 403, { kind: 'stale' })
  }
  // The tokens of a redirect stand in its fragment, which only a page can read.
  if (request.method !== 'POST') return sendPage(response, 200, { kind: 'relay', to: TOKEN_PATH })

  // The attempt may end while the body arrives, so `handleOAuthTokens` checks the state once more.
  const fields = await readForm(request)
  if (url.pathname === TOKEN_PATH) answerTokenCallback(url, fields, response)
  else await answerFormPost(url, fields, response)
}

/**
 * `ok` says whether the callback belonged to the open attempt, `isSignedIn` whether it brought
 * tokens. With `error=denied` the answer is 200, `ok` true and `isSignedIn` false, which the relay
 * page shows as `failed`.
 */
function answerTokenCallback(url: URL, fields: URLSearchParams, response: ServerResponse): void {
  log.info('Received token callback')
  const outcome = handleOAuthTokens(url, fields)
  response.writeHead(outcome ? 200 : 403, { 'Content-Type': 'application/json' })
  response.end(JSON.stringify({ ok: outcome !== null, isSignedIn: outcome !== null && !('error' in outcome) }))
}

function answerFormPost(url: URL, fields: URLSearchParams, response: ServerResponse): Promise<void> {
  log.info('Received POST callback (SIWA form_post)')
  const error = fields.get('error') || fields.get('error_description')
  if (error) log.warn('POST callback error:', error)
  // An error outweighs tokens sent beside it: the outcome is then made from the error alone.
  const outcome = handleOAuthTokens(url, error ? new URLSearchParams({ error }) : fields)
  return sendPage(response, 200, { kind: outcome && !('error' in outcome) ? 'signed-in' : 'failed' })
}

async function readForm(request: IncomingMessage): Promise<URLSearchParams> {
  let body = Buffer.alloc(0)
  for await (const chunk of request) {
    // Joined as bytes and decoded at the end, so a character split between two chunks stays whole.
    body = Buffer.concat([body, chunk])
    // Checked at every chunk, so reading stops soon after the limit; exactly 65,536 bytes still
    // pass.
    if (body.length > MAX_BODY_BYTES) throw new Error('The body is too large')
  }
  return new URLSearchParams(body.toString())
}

async function sendPage(response: ServerResponse, status: number, page: CallbackPage): Promise<void> {
  // Rendered before the head is written, so a failure here leaves no half-sent page.
  const html = await renderCallbackPage(page)
  response.writeHead(status, {
    'Content-Type': 'text/html; charset=utf-8',
    'Cache-Control': 'no-store',
    'Referrer-Policy': 'no-referrer',
    'X-Frame-Options': 'DENY',
  })
  response.end(html)
}

/** The page is whole in one answer: its server soon closes. */
async function renderCallbackPage(page: CallbackPage): Promise<string> {
  const doneMessage = mainText('signInDoneMessage')
  // The keys become the ids of the sections, and `relayScript` looks them up by the same names.
  // All three are in every page, since a relay learns its ending after the page has loaded.
  const endings = {
    'signed-in': [mainText('signInDoneTitle'), doneMessage],
    failed: [mainText('signInFailedTitle'), doneMessage],
    stale: [mainText('signInFailedTitle'), mainText('signInStaleMessage')],
  }
  const sections = Object.entries(endings).map(
    ([kind, [title = '', text = '']]) =>
      `<section id="${kind}" ${kind === page.kind ? '' : 'hidden'}><h1>${escapeHtml(title)}</h1><p>${escapeHtml(text)}</p></section>`,
  )
  return `<!doctype html>
<html lang="${getMainStringsLocale()}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Quorvel</title>
<link rel="icon" href="data:,">
<style>${await readStyles()}</style>
<body class="browser-page">
<header><span class="mark" aria-hidden="true">${'<b></b>'.repeat(5)}</span>Quorvel</header>
<main dir="auto" aria-live="polite"><span class="mark" aria-hidden="true">${'<b></b>'.repeat(5)}</span>${sections.join('')}</main>
${page.kind === 'relay' ? relayScript(page.to) : ''}`
}

/** Also takes the tokens out of the address, so that the browser's history does not keep them. */
function relayScript(path: string): string {
  // The parts of the address are read before `replaceState` removes them. The query goes along in
  // the posted address, because the state is checked there. The fragment comes first in the body,
  // so its value wins where both hold the same name. A failed request or an unreadable reply shows
  // `stale`.
  return `<script>
const { search, hash, pathname } = location
history.replaceState(null, '', pathname)
fetch('${path}' + search, { method: 'POST', body: new URLSearchParams(hash.slice(1) + '&' + search.slice(1)) })
  .then((reply) => reply.json())
  .then(({ ok, isSignedIn }) => (isSignedIn ? 'signed-in' : ok ? 'failed' : 'stale'), () => 'stale')
  .then((ending) => { document.getElementById(ending).hidden = false })
</script>`
}

/** A sign-in does not fail for want of its looks. */
async function readStyles(): Promise<string> {
  const read = (file: string) => readFile(join(getShell().app.getFolder('resources'), file))
  try {
    let styles = Buffer.concat([await read('fonts.css'), await read('plain-pages.css')]).toString()
    // Fonts are embedded because this server answers 404 for other paths. `matchAll` walks the
    // original text, so reassigning `styles` inside the loop does not disturb it.
    for (const [file] of styles.matchAll(/fonts\/[\w-]+\.woff2/g)) {
      styles = styles.replace(file, `data:font/woff2;base64,${(await read(file)).toString('base64')}`)
    }
    return styles
  } catch {
    // The sections still work unstyled, as `hidden` is an attribute and needs no stylesheet of
    // ours.
    return ''
  }
}
