import type { Field } from '@cloud/pages/markup'
import type { PageText } from '@cloud/pages/words'
import { MIN_PASSWORD_LENGTH } from '@shared/cloud/sign-in'

export const nameField = (t: PageText): Field => ({
  name: 'name',
  label: t('fieldName'),
  type: 'text',
  autocomplete: 'name',
})

export const emailField = (t: PageText): Field => ({
  name: 'email',
  label: t('fieldEmail'),
  type: 'email',
  autocomplete: 'email',
})

export const passwordField = (t: PageText): Field => ({
  name: 'password',
  label: t('fieldPassword'),
  type: 'password',
  autocomplete: 'new-password',
  hint: t('passwordHint', { count: MIN_PASSWORD_LENGTH }),
})
