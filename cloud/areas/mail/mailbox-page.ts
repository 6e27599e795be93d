import { openRouter } from '@cloud/http/router'
import { withPageKey } from '@cloud/pages/access'
import { intro, linkButton, type Markup } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import { isDeepLink } from '@shared/deep-link'
import { findMessage } from '@shared/messages/find-message'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { normalizeEmail } from './address'
import { listMail, type Mail } from './mail'
import { mailWords } from './words'

export function mailboxPathOf(email: string): string {
  return `${MAILBOX_PATH}?${new URLSearchParams({ to: email })}`
}

export const mailboxPage = openRouter().get(MAILBOX_PATH, (c) => {
  const letters = listMail(c.var.store, normalizeEmail(c.req.query('to') ?? '') || undefined)
  const { t } = getWords(c)
  if (letters.length === 0) {
    return renderEnding(c, {
      title: t('mailboxEmptyTitle'),
      text: t('mailboxEmptyText'),
      action: linkButton(t('mailboxAgain'), c.req.url),
      isQuiet: true,
    })
  }

  const title = t('mailboxTitle')
  return renderPage(
    c,
    title,
    html`${intro(title, t('mailboxLead'))}
      ${letters.map((mail, index) => letter(c, mail, index === 0))}`,
  )
})

/** The key of these pages is for the service alone. */
function linkOf(c: Context, { linkPath }: Mail): string {
  return isDeepLink(linkPath) ? linkPath : withPageKey(c, linkPath)
}

function letter(c: Context, mail: Mail, isNewest: boolean): Markup {
  const { t, locale } = getWords(c)
  const words = getWords(c, mailWords)
  const translated = (text: string) => {
    const found = findMessage(text, mailWords.messages)
    return found ? words.t(found.key, found.values) : text
  }
  const sent = new Date(mail.sentAt).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
  return html`<article class="letter">
    <header class="note"><span>${t('mailboxTo', { email: mail.to })}</span><time datetime="${mail.sentAt}">${sent}</time></header>
    <h2>${translated(mail.subject)}</h2>
    <p class="lead">${translated(mail.text)}</p>
    <a class="button ${isNewest && 'main'}" href="${linkOf(c, mail)}">${translated(mail.linkLabel)}</a>
  </article>`
}
