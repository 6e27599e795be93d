import { openRouter } from '@cloud/http/router'
import { withPageKey } from '@cloud/pages/access'
import { intro, linkButton, type Markup } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import { isDeepLink } from '@shared/deep-link'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { normalizeEmail } from './address'
import { listMail, type Mail } from './mail'

export function mailboxPathOf(email: string): string {
  return `${MAILBOX_PATH}?${new URLSearchParams({ to: email })}`
}

export const mailboxPage = openRouter().get(MAILBOX_PATH, (c) => {
  const letters = listMail(c.var.store, normalizeEmail(c.req.query('to') ?? '') || undefined)
  if (letters.length === 0) {
    return renderEnding(c, {
      title: 'No e-mail yet',
      text: 'When you create an account or ask for a new password, the e-mail arrives here.',
      action: linkButton('Look again', c.req.url),
      isQuiet: true,
    })
  }

  const title = 'Your mailbox'
  return renderPage(
    c,
    title,
    html`${intro(title, 'Quorvel’s service runs on this computer, so its e-mails arrive here instead of in your inbox.')}
      ${letters.map((mail, index) => letter({ ...mail, linkPath: linkOf(c, mail) }, index === 0))}`,
  )
})

/** The key of these pages is for the service alone. */
function linkOf(c: Context, { linkPath }: Mail): string {
  return isDeepLink(linkPath) ? linkPath : withPageKey(c, linkPath)
}

function letter(mail: Mail, isNewest: boolean): Markup {
  const sent = new Date(mail.sentAt).toLocaleString('en-GB', { dateStyle: 'medium', timeStyle: 'short' })
  return html`<article class="letter">
    <header class="note"><span>To <bdi>${mail.to}</bdi></span><time datetime="${mail.sentAt}">${sent}</time></header>
    <h2>${mail.subject}</h2>
    <p class="lead">${mail.text}</p>
    <a class="button ${isNewest && 'main'}" href="${mail.linkPath}">${mail.linkLabel}</a>
  </article>`
}
