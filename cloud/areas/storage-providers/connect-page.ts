/** The page on which a person lets Quorvel read their files. It stands in for the company's own. */
import { readForm } from '@cloud/http/input'
import { openRouter } from '@cloud/http/router'
import { renderEnding } from '@cloud/pages/reply'
import { STORAGE_PROVIDERS } from '@shared/cloud/storage-providers'
import type { Context } from 'hono'
import { html } from 'hono/html'
import { answerConnectRequest, type ConnectRequest, findConnectRequest } from './connections'
import type { StorageStandIn } from './stand-in'

const CONNECT_PATH = '/connect/storage/'

export function connectPathOf(token: string): string {
  return CONNECT_PATH + token
}

export function storagePages(standIn: StorageStandIn) {
  return openRouter()
    .get(`${CONNECT_PATH}:token`, async (c) => {
      const request = findConnectRequest(c.var.store, c.req.param('token'))
      if (!request) return renderExpired(c)
      const name = nameOf(request)
      const folder = await standIn.folderOf(request.userId, request.provider)
      return renderEnding(c, {
        title: `Connect ${name}`,
        text: html`This page is not ${name}’s. It stands in for it on this computer. Quorvel will read the files that you
          put into this folder, and change none of them:<br /><code>${folder}</code>`,
        action: html`<form method="post">
          <button class="button main" name="answer" value="yes">Allow</button>
          <button class="button ghost" name="answer" value="no">Cancel</button>
        </form>`,
      })
    })

    .post(`${CONNECT_PATH}:token`, async (c) => {
      const request = findConnectRequest(c.var.store, c.req.param('token'))
      if (!request) return renderExpired(c)
      const isAllowed = (await readForm(c, 'answer')).answer === 'yes'
      answerConnectRequest(c.var.store, c.req.param('token'), isAllowed)
      const name = nameOf(request)
      return isAllowed
        ? renderEnding(c, { title: `${name} is connected`, text: 'You can close this page and go back to Quorvel.' })
        : renderEnding(c, { title: `${name} is not connected`, text: 'Nothing was changed.', isQuiet: true })
    })

    .get('/files', (c) =>
      renderEnding(c, {
        title: 'Your recordings are in Quorvel',
        text: 'This service has no page of its own for them. To transcribe a file from Google Drive, download it there. Then open Transcribe in Quorvel and choose “Upload a file”.',
        isQuiet: true,
      }),
    )
}

function renderExpired(c: Context) {
  const text = 'It was used already, or it is too old. Start again in Quorvel.'
  return renderEnding(c, { title: 'This page no longer works', text, isQuiet: true }, 410)
}

function nameOf({ provider }: ConnectRequest): string {
  return STORAGE_PROVIDERS.find(({ id }) => id === provider)?.name ?? provider
}
