import { openRouter } from '@cloud/http/router'
import { intro } from '@cloud/pages/markup'
import { renderPage } from '@cloud/pages/reply'
import { html } from 'hono/html'

const ANSWERS = [
  [
    'What is a voiceprint?',
    'A list of 192 numbers that says what a voice sounds like. Nobody can speak with a voice by it.',
  ],
  [
    'Whose voices are kept?',
    'Your own once you have recorded it, and those of people who have said yes: on a page of their own, or aloud when you met. Everybody else in a recording is compared and forgotten.',
  ],
  [
    'What are they used for?',
    'To put names beside words in your recordings and captions. Nobody else sees or hears them.',
  ],
  [
    'Where are they?',
    'In your account, which Quorvel’s service keeps on this computer. A voice that somebody wants on this computer alone is not even sent there.',
  ],
  [
    'How does somebody take their voice back?',
    'By the link that they got, by saying “forget my voice” in a conversation that Quorvel follows, or by asking you: People has Forget voice. The recording and the voiceprint are then deleted everywhere.',
  ],
] as const

/** Pages of the application lead here. */
export const privacyPage = openRouter().get('/privacy', (c) => {
  const title = 'How voices are protected'
  return renderPage(
    c,
    title,
    html`${intro(title, 'What Quorvel keeps so that it can tell who is speaking.')}
      ${ANSWERS.map(([question, answer]) => html`<section><h2>${question}</h2><p class="lead">${answer}</p></section>`)}`,
  )
})
