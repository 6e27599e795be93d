import { getTranscript } from '@cloud/areas/transcripts/transcripts'
import { openRouter } from '@cloud/http/router'
import { intro } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { exportContentOf } from '@shared/export/content'
import { turns } from '@shared/export/turns'
import { clockText } from '@shared/time/clock'
import { html } from 'hono/html'
import { findLinked } from './sharing'

const SHARED_PATH = '/shared/'

export function sharedPathOf(token: string): string {
  return SHARED_PATH + token
}

/** What a link to a recording shows in a browser: its words, when its owner has opened it to everybody. */
export const sharedPage = openRouter().get(`${SHARED_PATH}:token`, (c) => {
  const { store } = c.var
  const linked = findLinked(store, c.req.param('token'))
  const transcript = linked && getTranscript(store, linked.ownerId, linked.transcriptId)
  if (!transcript) {
    const text = 'The link was switched off, or the recording was deleted.'
    return renderEnding(c, { title: 'This recording is not shared', text, isQuiet: true }, 404)
  }
  if (linked.requireAuth) {
    const text = 'Only invited people can open it. If you are one of them, it is among your recordings in Quorvel.'
    return renderEnding(c, { title: 'This recording is for invited people', text, isQuiet: true }, 403)
  }
  const content = exportContentOf(transcript, transcript.fileName)
  const said = turns(content)
  return renderPage(
    c,
    content.title,
    html`${intro(content.title, content.recap ?? 'Shared from Quorvel')}
      <div class="transcript">${said.map(
        ({ start, speaker, text }) => html`<article>
          <time>${start !== null && clockText(start)}</time>
          <div><h2><bdi>${speaker}</bdi></h2><p dir="auto">${text}</p></div>
        </article>`,
      )}</div>
      ${said.length === 0 && html`<p>Nothing was said in this recording.</p>`}`,
  )
})
