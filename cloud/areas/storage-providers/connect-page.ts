/** The page on which a person lets Quorvel read their files. It stands in for the company's own. */
import { readForm } from '@cloud/http/input'
import { openRouter } from '@cloud/http/router'
import { renderEnding } from '@cloud/pages/reply'
import { getWords } from '@cloud/pages/words'
import { STORAGE_PROVIDERS } from '@shared/cloud/storage-providers'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { answerConnectRequest, type ConnectRequest, findConnectRequest } from './connections'
import type { StorageStandIn } from './stand-in'

const CONNECT_PATH = '/connect/storage/'

/**
 * Built from the same constant as the two routes below, so that the link and the pages cannot
 * drift apart.
 */
export function connectPathOf(token: string): string {
  return CONNECT_PATH + token
}

/**
 * Who is asked comes from the stored request behind the token, not from a signed-in user. GET
 * shows the question and POST records the answer.
 */
export function storagePages(standIn: StorageStandIn) {
  return openRouter()
    .get(`${CONNECT_PATH}:token`, async (c) => {
      // Looking does not use up the request, so the page can be reloaded until the request expires
      // or is answered.
      const request = findConnectRequest(c.var.store, c.req.param('token'))
      if (!request) return renderExpired(c)
      const { t } = getWords(c)
      const names = { provider: nameOf(request) }
      const folder = await standIn.folderOf(request.userId, request.provider)
      return renderEnding(c, {
        title: t('storageTitle', names),
        text: html`${t('storageLead', names)}<br /><code>${folder}</code>`,
        action: html`<form method="post">
          <button class="button main" name="answer" value="yes">${t('allow')}</button>
          <button class="button ghost" name="answer" value="no">${t('cancel')}</button>
        </form>`,
      })
    })

    .post(`${CONNECT_PATH}:token`, async (c) => {
      // Read before the answer is recorded, because that deletes the request and the provider's
      // name is still needed for the reply.
      const request = findConnectRequest(c.var.store, c.req.param('token'))
      if (!request) return renderExpired(c)
      // Anything but `yes`, a missing answer included, counts as a refusal.
      const isAllowed = (await readForm(c, 'answer')).answer === 'yes'
      // The token is spent from here on, so sending the form a second time leads to the page for
      // expired requests.
      answerConnectRequest(c.var.store, c.req.param('token'), isAllowed)
      const { t } = getWords(c)
      const names = { provider: nameOf(request) }
      return isAllowed
        ? renderEnding(c, { title: t('storageDoneTitle', names), text: t('storageDoneText') })
        : renderEnding(c, { title: t('storageRefusedTitle', names), text: t('storageRefusedText'), isQuiet: true })
    })

    .get('/files', (c) => {
      const { t } = getWords(c)
      return renderEnding(c, { title: t('filesTitle'), text: t('filesText'), isQuiet: true })
    })
}

/**
 * Unknown, expired and answered tokens all end here, since the lookup finds nothing for any of
 * them and cannot tell them apart.
 */
function renderExpired(c: Context) {
  const { t } = getWords(c)
  return renderEnding(c, { title: t('spentTitle'), text: t('spentText'), isQuiet: true }, 410)
}

function nameOf({ provider }: ConnectRequest): string {
  // The id itself is shown when the list has no such provider.
  return STORAGE_PROVIDERS.find(({ id }) => id === provider)?.name ?? provider
}
