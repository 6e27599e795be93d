import { findUserByEmail, insertUser, listUsersWithoutPassword, type User } from '@cloud/areas/account/users'
import { readForm } from '@cloud/http/input'
import { openRouter, type ServiceEnv } from '@cloud/http/router'
import { fields, intro, type Markup } from '@cloud/pages/markup'
import { renderEnding, renderPage } from '@cloud/pages/reply'
import { AUTHORIZE_PATH, SIGN_IN_PROVIDERS, type SignInProvider } from '@shared/cloud/sign-in'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { grantNewSession } from '../grants'
import { callbackFieldsOf, parseCallback } from '../redirects'
import { emailProblem, hasProblems, nameProblem, type Problems } from '../registration'
import { EMAIL_FIELD, NAME_FIELD } from './fields'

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
    const problems = { name: nameProblem(name), email: known ? ownerProblem(known, provider) : emailProblem(email) }
    if (hasProblems(problems)) return renderForm(c, attempt, { name, email }, problems)

    const user = known ?? insertUser(c.var.store, { email, name, provider, passwordHash: null, isConfirmed: true })
    return returnToApp(c, attempt, callbackFieldsOf(grantNewSession(c.var, user)))
  })

function readAttempt(c: Context): Attempt | undefined {
  const provider = SIGN_IN_PROVIDERS.find((name) => name === c.req.query('provider'))
  const callback = parseCallback(c.req.query('redirect_to'))
  return provider && callback && { provider, callback }
}

function ownerProblem(user: User, provider: SignInProvider): string | undefined {
  if (user.provider === 'email' || user.password_hash) {
    return 'This account has a password. Return to Quorvel and sign in with it.'
  }
  if (user.provider === provider) return undefined
  return `This account signs in with ${PROVIDER_NAMES[user.provider]}. Return to Quorvel and choose that.`
}

/** Apple posts the result as a form, the others put it into the fragment. A deep link can take no form. */
function returnToApp(c: Context, { provider, callback }: Attempt, result: Record<string, string>) {
  if (provider !== 'apple' || callback.protocol !== 'http:') {
    return c.redirect(`${callback.href}#${new URLSearchParams(result)}`, 303)
  }
  const action = html`<form method="post" action="${callback.href}" data-submits-itself>
    ${Object.entries(result).map(([name, value]) => html`<input type="hidden" name="${name}" value="${value}" />`)}
    <button class="button">Return to Quorvel</button>
  </form>`
  return renderEnding(c, { title: 'Returning to Quorvel', text: 'This takes a moment.', action })
}

function renderBadAttempt(c: Context) {
  const text = 'It does not lead back to Quorvel, so nobody was signed in. Start again from the sign-in page there.'
  return renderEnding(c, { title: 'This sign-in cannot go on', text, isQuiet: true }, 400)
}

function renderForm(
  c: Context<ServiceEnv>,
  { provider }: Attempt,
  typed?: { name: string; email: string },
  problems: Problems = {},
) {
  const providerName = PROVIDER_NAMES[provider]
  const title = `Sign in with ${providerName}`
  const lead = `This page is not ${providerName}’s. It stands in for it on this computer, and asks for no password.`
  const accounts = listUsersWithoutPassword(c.var.store, provider)
  return renderPage(
    c,
    title,
    html`${intro(title, lead)}
      ${accounts.length > 0 && accountChoice(accounts)}
      <form method="post" novalidate>
        ${fields(
          [
            { ...NAME_FIELD, value: typed?.name, problem: problems.name },
            { ...EMAIL_FIELD, value: typed?.email, problem: problems.email },
          ],
          { takesFocus: accounts.length === 0 },
        )}
        <button class="button main">Continue</button>
        <button class="button ghost" name="cancel" value="yes">Cancel</button>
      </form>
      <p class="note">Anyone who can use your Quorvel window can open an account that was made this way.</p>`,
    typed ? 422 : 200,
  )
}

function accountChoice(accounts: User[]): Markup {
  return html`<form class="accounts" method="post" aria-label="Accounts on this computer">
      ${accounts.map(
        ({ email, full_name }) => html`<button class="account" name="email" value="${email}">
          <span>Continue as <bdi>${full_name ?? email}</bdi></span>
          ${full_name && html`<span class="note"><bdi>${email}</bdi></span>`}
        </button>`,
      )}
    </form>
    <p class="divider note">or with another address</p>`
}
