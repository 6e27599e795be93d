/** What the person sees in their own browser at the end of a sign-in. It is whole in one answer: its server soon closes. */

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getShell } from '@main/shell'
import { getMainStringsLocale, mainText } from '@main/strings'
import { escapeHtml } from '@shared/text/escape-html'

export type CallbackPage = { kind: 'relay'; to: string } | { kind: 'signed-in' | 'failed' | 'stale' }

const FONT_FILE = 'fonts/onest-latin-wght-normal.woff2'

export async function renderCallbackPage(page: CallbackPage): Promise<string> {
  const close = mainText('signInDoneMessage')
  const endings = {
    'signed-in': [mainText('signInDoneTitle'), close],
    failed: [mainText('signInFailedTitle'), close],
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
    const [styles, font] = await Promise.all([read('plain-pages.css'), read(FONT_FILE)])
    return styles.toString().replace(FONT_FILE, `data:font/woff2;base64,${font.toString('base64')}`)
  } catch {
    return ''
  }
}
