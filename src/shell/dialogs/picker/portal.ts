import { fileURLToPath } from 'node:url'
import { deferred } from '@shared/deferred'
import { type Bus, connectBus } from '../../desktop/bus'
import type { PickerAnswer, PickerRequest } from './request'

const SERVICE = 'org.freedesktop.portal.Desktop'
const FILE_CHOOSER = {
  service: SERVICE,
  path: '/org/freedesktop/portal/desktop',
  interface: 'org.freedesktop.portal.FileChooser',
}
const TOKEN = 'picker'
const GLOB_PATTERN = 0
const CHOSEN = 0

/** The desktop's own dialog, through its portal. */
export async function askPortal(request: PickerRequest, environment: NodeJS.ProcessEnv): Promise<PickerAnswer> {
  const bus = await connectBus('session', environment)
  if (!bus) return undefined
  return ask(bus, request)
    .catch(() => undefined)
    .finally(() => bus.close())
}

async function ask(bus: Bus, { kind, title, button, folder, name, filters }: PickerRequest): Promise<PickerAnswer> {
  const patterns = filters.map((filter) => [
    filter.name,
    filter.extensions.map((extension) => [GLOB_PATTERN, extension === '*' ? '*' : `*.${extension}`]),
  ])
  const answer = deferred<string | undefined>()
  // The answer may come before the call has returned, at a path that follows from our name and token.
  const path = `${FILE_CHOOSER.path}/request/${bus.uniqueName.slice(1).replaceAll('.', '_')}/${TOKEN}`
  const request = { service: SERVICE, path, interface: 'org.freedesktop.portal.Request' }
  await bus.onSignal(request, 'Response', (outcome: number, results: { uris?: { value: string[] } }) => {
    answer.resolve(outcome === CHOSEN ? results.uris?.value[0] : undefined)
  })
  await bus.call(FILE_CHOOSER, kind === 'save' ? 'SaveFile' : 'OpenFile', 'ssa{sv}', '', title, {
    handle_token: bus.variant('s', TOKEN),
    ...(button && { accept_label: bus.variant('s', button) }),
    ...(kind === 'save'
      ? { current_name: bus.variant('s', name) }
      : { directory: bus.variant('b', kind === 'folder') }),
    current_folder: bus.variant('ay', Buffer.from(`${folder}\0`)),
    filters: bus.variant('a(sa(us))', patterns),
  })
  await bus.watchService(SERVICE, (isRunning) => isRunning || answer.resolve(undefined))
  const address = await answer.promise
  return address ? fileURLToPath(address) : null
}
