import { confirmUser, type User } from '@cloud/areas/account/users'
import { readForm } from '@cloud/http/input'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import { fields, intro } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { ACCOUNT_PATH } from '@shared/cloud/sign-in'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { findUserByEmailLink } from '../email-links'
import { changePassword } from '../password-change'
import { hashPassword } from '../passwords'
import { passwordProblem } from '../registration'
import { passwordField } from './fields'
import { renderSpentLink } from './spent-link'

const CHANGED_PATH = `${ACCOUNT_PATH}/password-changed`

export const newPasswordPage = openRouter()
  .get(ACCOUNT_PATH, (c) => {
    const user = userOfLink(c)
    return user ? renderForm(c, user) : renderSpentLink(c)
  })

  .post(ACCOUNT_PATH, async (c) => {
    const { store } = c.var
    const { password } = await readForm(c, 'password')
    const problem = passwordProblem(password, getWords(c).t)
    // Hashed first: nothing may be awaited between finding the link and spending it.
    const passwordHash = problem ? undefined : await hashPassword(password)
    const user = userOfLink(c)
    if (!user) return renderSpentLink(c)
    if (!passwordHash) return renderForm(c, user, problem)

    store.transaction(() => {
      changePassword(store, user, passwordHash)
      // Whoever opened the link reads this address's mail, which is all that a confirmation proves.
      confirmUser(store, user.id)
    })
    return c.redirect(CHANGED_PATH, 303)
  })

  .get(CHANGED_PATH, (c) => {
    const { t } = getWords(c)
    return renderEnding(c, { title: t('newPasswordDone'), text: t('returnAndSignIn') })
  })

function userOfLink(c: Context<ServiceEnv>): User | undefined {
  return findUserByEmailLink(c.var.store, 'reset', c.req.query('token') ?? '')
}

function renderForm(c: Context, user: User, problem?: string) {
  const { t } = getWords(c)
  const title = t('newPasswordTitle')
  return renderPage(
    c,
    title,
    html`${intro(title, t('newPasswordFor', { email: user.email }))}
      <form method="post" novalidate>
        <input type="email" autocomplete="username" value="${user.email}" readonly hidden />
        ${fields([{ ...passwordField(t), label: t('newPasswordField'), problem }], t)}
        <button class="button main">${t('newPasswordButton')}</button>
      </form>
      <p class="note">${t('newPasswordNote')}</p>`,
    problem ? 422 : 200,
  )
}
