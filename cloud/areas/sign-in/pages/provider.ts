import { findUserByEmail, insertUser, listUsersWithoutPassword, type User } from '@cloud/areas/account/users'
import { readForm } from '@cloud/http/input'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import { fields, intro, type Markup } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { getWords, type PageText } from '@cloud/pages/words'
import { AUTHORIZE_PATH, SIGN_IN_PROVIDERS, type SignInProvider } from '@shared/cloud/sign-in'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { grantNewSession } from '../grants'
import { callbackFieldsOf, parseCallback } from '../redirects'
import { emailProblem, hasProblems, nameProblem, type Problems } from '../registration'
import { emailField, nameField } from './fields'

const PROVIDER_NAMES: Record<SignInProvider, string> = { google: 'Google', azure: 'Microsoft', apple: 'Apple' }

interface Attempt {
  provider: SignInProvider
  callback: URL
}

/** Stands in for the provider's own page. It takes a person's word, so it opens only accounts that it made. */
export const providerPage = openRouter()
  .get(AUTHORIZE_PATH, (c) => {
    const attempt = readAttempt(c)
    return attempt ? renderForm(c, attempt) : renderBadAttempt(c)
  })

  .post(AUTHORIZE_PATH, async (c) => {
    const attempt = readAttempt(c)
    if (!attempt) return renderBadAttempt(c)
    const { name, email, cancel } = await readForm(c, 'name', 'email', 'cancel')
    if (cancel)
      return returnToApp(c, attempt, { error: 'access_denied', error_description: 'You cancelled in the browser' })

    const { provider } = attempt
    const known = findUserByEmail(c.var.store, email)
    const { t } = getWords(c)
    const problems = {
      name: nameProblem(name, t),
      email: known ? ownerProblem(known, provider, t) : emailProblem(email, t),
    }
    if (hasProblems(problems)) return renderForm(c, attempt, { name, email }, problems)

    const user = known ?? insertUser(c.var.store, { email, name, provider, passwordHash: null, isConfirmed: true })
    return returnToApp(c, attempt, callbackFieldsOf(grantNewSession(c.var, user)))
  })

function readAttempt(c: Context): Attempt | undefined {
  const provider = SIGN_IN_PROVIDERS.find((name) => name === c.req.query('provider'))
  const callback = parseCallback(c.req.query('redirect_to'))
  return provider && callback && { provider, callback }
}

function ownerProblem(user: User, provider: SignInProvider, t: PageText): string | undefined {
  if (user.provider === 'email' || user.password_hash) return t('providerHasPassword')
  if (user.provider === provider) return undefined
  return t('providerIsAnother', { provider: PROVIDER_NAMES[user.provider] })
}

/** Apple posts the result as a form, the others put it into the fragment. A deep link can take no form. */
function returnToApp(c: Context, { provider, callback }: Attempt, result: Record<string, string>) {
  if (provider !== 'apple' || callback.protocol !== 'http:') {
    return c.redirect(`${callback.href}#${new URLSearchParams(result)}`, 303)
  }
  const { t } = getWords(c)
  const action = html`<form method="post" action="${callback.href}" data-submits-itself>
    ${Object.entries(result).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)}
    <button class="button">${t('providerReturn')}</button>
  </form>`
  return renderEnding(c, { title: t('providerReturning'), text: t('providerMoment'), action })
}

function renderBadAttempt(c: Context) {
  const { t } = getWords(c)
  return renderEnding(c, { title: t('providerBadTitle'), text: t('providerBadText'), isQuiet: true }, 400)
}

function renderForm(
  c: Context<ServiceEnv>,
  { provider }: Attempt,
  typed?: { name: string; email: string },
  problems: Problems = {},
) {
  const { t } = getWords(c)
  const names = { provider: PROVIDER_NAMES[provider] }
  const title = t('providerTitle', names)
  const accounts = listUsersWithoutPassword(c.var.store, provider)
  return renderPage(
    c,
    title,
    html`${intro(title, t('providerLead', names))}
      ${accounts.length > 0 && accountChoice(accounts, t)}
      <form method="post" novalidate>
        ${fields(
          [
            { ...nameField(t), value: typed?.name, problem: problems.name },
            { ...emailField(t), value: typed?.email, problem: problems.email },
          ],
          t,
          { takesFocus: accounts.length === 0 },
        )}
        <button class="button main">${t('continue')}</button>
        <button class="button ghost" name="cancel" value="yes">${t('cancel')}</button>
      </form>
      <p class="note">${t('providerNote')}</p>`,
    typed ? 422 : 200,
  )
}

function accountChoice(accounts: User[], t: PageText): Markup {
  return html`<form class="accounts" method="post" aria-label="${t('providerAccounts')}">
      ${accounts.map(
        ({ email, full_name }) => html`<button class="account" name="email" value="${email}">
          <span>${t('providerContinueAs', { name: full_name ?? email })}</span>
          ${full_name && html`<span class="note"><bdi>${email}</bdi></span>`}
        </button>`,
      )}
    </form>
    <p class="divider note">${t('providerOther')}</p>`
}
