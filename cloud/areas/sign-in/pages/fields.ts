import type { Field } from '@cloud/pages/markup'
import { MIN_PASSWORD_LENGTH } from '@shared/cloud/sign-in'

export const NAME_FIELD: Field = { name: 'name', label: 'Your name', type: 'text', autocomplete: 'name' }

export const EMAIL_FIELD: Field = { name: 'email', label: 'E-mail', type: 'email', autocomplete: 'email' }

export const PASSWORD_FIELD: Field = {
  name: 'password',
  label: 'Password',
  type: 'password',
  autocomplete: 'new-password',
  hint: `${MIN_PASSWORD_LENGTH} characters or more. A sentence works well.`,
}
