/** Where the addresses of earlier versions lead today. They live on in notifications, links and habits. */
import { isUnder } from '@renderer/lib/navigation/paths'

/** `to` with the parameters of `search`; where both name one, that of `to` wins. */
export function withQueryOf(search: string, to: string): string {
  const [path = to, ...query] = to.split('?')
  const parameters = new URLSearchParams(search)
  for (const [name, value] of new URLSearchParams(query.join('?'))) parameters.set(name, value)
  return parameters.size > 0 ? `${path}?${parameters}` : path
}

/** The old file list is the table of all recordings, its folder a collection. */
export function filesRedirect(search: string): string {
  const parameters = new URLSearchParams(search)
  const collection = parameters.get('collection')?.trim() || parameters.get('folder')?.trim()
  const isTrash = parameters.get('trash') === 'true'
  for (const name of ['collection', 'folder', 'trash']) parameters.delete(name)

  if (isTrash) {
    parameters.set('in', 'trash')
  } else {
    if (collection) parameters.set('in', `collection:${collection}`)
    parameters.set('layout', 'table')
  }
  return `/transcripts?${parameters}`
}

export function askRedirectTarget(path: string): string | null {
  if (isUnder(path, '/prompts')) return '/ask/prompts'
  if (isUnder(path, '/templates')) return '/ask/prompts?view=blueprints'
  if (!isUnder(path, '/ai-chat')) return null
  const chatId = path.split('/')[2]
  return chatId ? `/ask/${chatId}` : '/ask'
}
