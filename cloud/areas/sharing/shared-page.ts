import { getTranscript } from '@cloud/areas/transcripts/transcripts'
import { openRouter } from '@cloud/http/router'
import { intro } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { longClock } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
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
    const text = 'Only invited people can open it. If you are one of them, look in Quorvel under Shared with me.'
    return renderEnding(c, { title: 'This recording is for invited people', text, isQuiet: true }, 403)
  }
  const names = new Map(transcript.speakers.map(({ label, displayName }) => [label, displayName]))
  return renderPage(
    c,
    transcript.fileName,
    html`${intro(transcript.fileName, transcript.oneLinerSummary ?? 'Shared from Quorvel')}
      ${transcript.segments.map(
        ({ start, speaker, text }) => html`<article class="letter">
          <header class="note"><span><bdi>${names.get(speaker ?? '') ?? speaker ?? ''}</bdi></span><time>${longClock(start / SECOND)}</time></header>
          <p dir="auto">${text}</p>
        </article>`,
      )}`,
  )
})
