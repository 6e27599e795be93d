import { confirmUser } from '@cloud/areas/account/users'
import { deleteMail } from '@cloud/areas/mail/mail'
import { openRouter } from '@cloud/http/router'
import { renderEnding } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { findUserByEmailLink } from '../email-links'
import { CONFIRMATION_PATH } from '../emails'
import { renderSpentLink } from './spent-link'

/** The link signs nobody in, so it may be opened again: a reload shows the same good news. */
export const confirmationPage = openRouter().get(CONFIRMATION_PATH, (c) => {
  const { store } = c.var
  const user = findUserByEmailLink(store, 'confirmation', c.req.query('token') ?? '')
  if (!user) return renderSpentLink(c)

  store.transaction(() => {
    confirmUser(store, user.id)
    deleteMail(store, user.email, 'confirmation')
  })
  const { t } = getWords(c)
  return renderEnding(c, { title: t('confirmedTitle'), text: t('returnAndSignIn') })
})
