import { withPageKey } from '@cloud/pages/access'
import { linkButton } from '@cloud/pages/markup'
import { renderEnding } from '@cloud/pages/reply'
import { MAILBOX_PATH } from '@shared/cloud/sign-in'
import type { Context } from 'hono'

export function renderSpentLink(c: Context) {
  const title = 'This link no longer works'
  const text = 'It was used, is too old, or a newer one replaced it. You can ask for another in Quorvel.'
  const action = linkButton('Open the mailbox', withPageKey(c, MAILBOX_PATH))
  return renderEnding(c, { title, text, action, isQuiet: true }, 410)
}
