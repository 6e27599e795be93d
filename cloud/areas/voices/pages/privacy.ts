import { openRouter } from '@cloud/http/router'
import { intro } from '@cloud/pages/markup'
import { renderPage } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { html } from 'hono/html'

const QUESTIONS = ['voicesWhat', 'voicesWhose', 'voicesUse', 'voicesWhere', 'voicesBack'] as const

/** Pages of the application lead here. */
export const privacyPage = openRouter().get('/privacy', (c) => {
  const { t } = getWords(c)
  const title = t('voicesTitle')
  return renderPage(
    c,
    title,
    html`${intro(title, t('voicesLead'))}
      ${QUESTIONS.map((question) => html`<section><h2>${t(question)}</h2><p class="lead">${t(`${question}Answer`)}</p></section>`)}`,
  )
})
