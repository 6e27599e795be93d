/*
 * Answers a link that can no longer be used with a closing page, status 410, and a button that
 * leads on to the mailbox.
 */
import { withPageKey } from '@cloud/pages/access'
import { linkButton } from '@cloud/pages/markup'
import { renderEnding } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import type { Context } from 'hono'

export function renderSpentLink(c: Context) {
  const { t } = getWords(c)
  const action = linkButton(t('linkSpentButton'), withPageKey(c, MAILBOX_PATH))
  return renderEnding(c, { title: t('linkSpentTitle'), text: t('linkSpentText'), action, isQuiet: true }, 410)
}
