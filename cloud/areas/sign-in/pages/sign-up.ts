import { mailboxPathOf } from '@cloud/areas/mail/mailbox-page'
import { readForm } from '@cloud/http/input'
import { openRouter } from '@cloud/http/router'
import { withPageKey } from '@cloud/pages/access'
import { fields, intro } from '@cloud/pages/markup'
import { renderPage } from '@cloud/pages/reply'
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
import { EMAIL_FIELD, NAME_FIELD, PASSWORD_FIELD } from './fields'

export const SIGN_UP_FORM_PATH = '/login'

const ADDRESS_TAKEN = 'An account has this address already. Return to Quorvel and sign in.'

export const signUpPage = openRouter()
  .get('/', (c) => c.redirect(SIGN_UP_PATH))

  .get(SIGN_UP_FORM_PATH, (c) => renderForm(c))

  .post(SIGN_UP_FORM_PATH, async (c) => {
    const typed = await readForm(c, 'name', 'email', 'password')
    const problems = {
      name: nameProblem(typed.name),
      email: emailProblem(typed.email),
      password: passwordProblem(typed.password),
    }
    if (hasProblems(problems)) return renderForm(c, typed, problems)

    // Whoever can open this page can open the mailbox too, so the e-mail would prove nothing more to the application.
    const callback = parseCallback(c.req.query('redirect_to'))
    const user = await register(c.var.store, typed, { isConfirmed: callback !== undefined })
    if (!user) return renderForm(c, typed, { email: ADDRESS_TAKEN })
    if (!callback) return c.redirect(withPageKey(c, mailboxPathOf(user.email)), 303)
    return c.redirect(`${callback.href}#${new URLSearchParams(callbackFieldsOf(grantNewSession(c.var, user)))}`, 303)
  })

function renderForm(c: Context, typed?: Registration, problems: Problems = {}) {
  const title = 'Create your account'
  return renderPage(
    c,
    title,
    html`${intro(title, 'Already have one? Return to Quorvel and sign in.')}
      <form method="post" novalidate>
        ${fields([
          { ...NAME_FIELD, value: typed?.name, problem: problems.name },
          { ...EMAIL_FIELD, value: typed?.email, problem: problems.email },
          { ...PASSWORD_FIELD, problem: problems.password },
        ])}
        <button class="button main">Create account</button>
      </form>
      <p class="note">The account is kept on this computer. Any address will do: no e-mail leaves it.</p>`,
    typed ? 422 : 200,
  )
}
