/*
 * Serves the page where a person creates an account with a name, an e-mail address and a password.
 * A post is checked field by field before `register` sees it, and a problem from either brings the
 * same form back with name and address still filled in. Success has two ends: a recognised
 * callback address receives a new session, and without one the person goes on to the mailbox page
 * to find the confirmation.
 */
import { mailboxPathOf } from '@cloud/areas/mail/mailbox-page'
import { readForm } from '@cloud/http/input'
import { openRouter } from '@cloud/http/router'
import { withPageKey } from '@cloud/pages/access'
import { fields, intro } from '@cloud/pages/markup'
import { renderPage } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { SIGN_UP_PATH } from '@shared/cloud/sign-in'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { grantNewSession } from '../grants'
import { callbackFieldsOf, parseCallback } from '../redirects'
import {
  emailProblem,
  hasProblems,
  nameProblem,
  type Problems,
  passwordProblem,
  type Registration,
  register,
} from '../registration'
import { emailField, nameField, passwordField } from './fields'

export const SIGN_UP_FORM_PATH = '/login'

export const signUpPage = openRouter()
  .get('/', (c) => c.redirect(SIGN_UP_PATH))

  .get(SIGN_UP_FORM_PATH, (c) => renderForm(c))

  .post(SIGN_UP_FORM_PATH, async (c) => {
    const typed = await readForm(c, 'name', 'email', 'password')
    const { t } = getWords(c)
    const problems = {
      name: nameProblem(typed.name, t),
      email: emailProblem(typed.email, t),
      password: passwordProblem(typed.password, t),
    }
    if (hasProblems(problems)) return renderForm(c, typed, problems)

    // Whoever can open this page can open the mailbox too, so the e-mail would prove nothing more to the application.
    const callback = parseCallback(c.req.query('redirect_to'))
    const user = await register(c.var.store, typed, { isConfirmed: callback !== undefined })
    // A confirmed account already owns the address. That shows up only inside `register`, so it is
    // reported like a typing mistake in the e-mail field.
    if (!user) return renderForm(c, typed, { email: t('signUpTaken') })
    if (!callback) return c.redirect(withPageKey(c, mailboxPathOf(user.email)), 303)
    // The tokens travel in the fragment, which browsers do not send to a server, and 303 turns the
    // post into a GET.
    return c.redirect(`${callback.href}#${new URLSearchParams(callbackFieldsOf(grantNewSession(c.var, user)))}`, 303)
  })

/**
 * `typed` is present only after a post, and then the status is 422 instead of 200. The password is
 * not written back into the page.
 */
function renderForm(c: Context, typed?: Registration, problems: Problems = {}) {
  const { t } = getWords(c)
  const title = t('signUpTitle')
  return renderPage(
    c,
    title,
    html`${intro(title, t('signUpLead'))}
      <form method="post" novalidate>
        ${fields(
          [
            { ...nameField(t), value: typed?.name, problem: problems.name },
            { ...emailField(t), value: typed?.email, problem: problems.email },
            { ...passwordField(t), problem: problems.password },
          ],
          t,
        )}
        <button class="button main">${t('signUpButton')}</button>
      </form>
      <p class="note">${t('signUpNote')}</p>`,
    typed ? 422 : 200,
  )
}
