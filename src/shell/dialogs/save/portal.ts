/*
 * Asks the desktop portal for a path over a session bus connection that is opened for this one
 * request and closed afterwards. Without a bus, or when a call fails, the answer is undefined and
 * another kind of dialog can be tried. Any outcome other than a choice becomes null.
 */
import { fileURLToPath } from 'node:url'
import { deferred } from '../../deferred'
import { type Bus, connectBus } from '../../desktop/bus'
import type { SaveAnswer, SaveRequest } from './request'

const SERVICE = 'org.freedesktop.portal.Desktop'
const FILE_CHOOSER = {
  service: SERVICE,
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.FileChooser',
}
const GLOB_PATTERN = 0
const CHOSEN = 0

/** The desktop's own dialog, through its portal. */
export async function askPortal(request: SaveRequest, environment: NodeJS.ProcessEnv): Promise<SaveAnswer> {
  const bus = await connectBus('session', environment)
  if (!bus) return undefined
  return ask(bus, request)
    .catch(() => undefined)
    .finally(() => bus.close())
}

async function ask(bus: Bus, { title, folder, name, filters }: SaveRequest): Promise<SaveAnswer> {
  // A filter "Text" with txt becomes ['Text', [[0, '*.txt']]].
  const patterns = filters.map((filter) => [
    filter.name,
    filter.extensions.map((extension) => [GLOB_PATTERN, extension === '*' ? '*' : `*.${extension}`]),
  ])
  // The reply holds only the path of a request object; the choice itself arrives later as a signal
  // on that object. The folder travels as bytes that end in a zero.
  const [path] = await bus.call<[string]>(FILE_CHOOSER, 'SaveFile', 'ssa{sv}', '', title, {
    current_name: bus.variant('s', name),
    current_folder: bus.variant('ay', Buffer.from(`${folder}\0`)),
    filters: bus.variant('a(sa(us))', patterns),
  })
  const answer = deferred<string | undefined>()
  const request = { service: SERVICE, path, interface: 'org.freedesktop.portal.Request' }
  await bus.onSignal(request, 'Response', (outcome: number, results: { uris?: { value: string[] } }) => {
    answer.resolve(outcome === CHOSEN ? results.uris?.value[0] : undefined)
  })
  // A portal that stops while its dialog is open will send no response, and without this the
  // promise would stay pending. It then counts as a cancel.
  await bus.watchService(SERVICE, (isRunning) => isRunning || answer.resolve(undefined))
  const address = await answer.promise
  return address ? fileURLToPath(address) : null
}
