import { installBridge } from '@bridge/install'
import { settings } from '@bridge/namespaces/settings'
import { type Call, type CallOf, callOf, type Operation, type Push } from '@bridge/operations'
import { AppError } from '@shared/errors'
import type { LaunchValues } from '@shared/launch-values'
import { NO_HANDLER } from '@shared/page-transport'
import type { StoredSettings } from '@shared/settings'

type SignatureOf<Entry> = CallOf<Entry> extends Call<infer Signature> ? Signature : never
type Answer<Entry> = (
  ...args: Parameters<SignatureOf<Entry>>
) => ReturnType<SignatureOf<Entry>> | Promise<ReturnType<SignatureOf<Entry>>>

const launchValues: LaunchValues = {
  platform: 'linux',
  appVersion: '1.2.3',
  runId: 'test-run',
  startedAt: Date.now(),
  systemLanguages: ['en-US'],
  cloud: { apiUrl: 'https://api.quorvel.test', webUrl: 'https://quorvel.test' },
  crashReportsEnabled: true,
  isFrameless: true,
  canStayOnTop: true,
  hasOverlays: true,
  hasGlobalShortcuts: true,
}

const handlers = new Map<string, (...args: never[]) => unknown>()
let calls: { channel: string; args: unknown[] }[] = []
let deliver: (channel: string, args: unknown[]) => void = () => {}

/** The main process of a page test. It keeps settings; whatever else a test does not `handle` is not served. */
export const fakeDesktop = {
  launchValues,
  settings: {} as StoredSettings,

  handle<Entry extends Operation>(entry: Entry, answer: Answer<Entry>): void {
    handlers.set(channelOf(entry), answer)
  },

  /** The arguments of each call so far. */
  callsOf<Entry extends Operation>(entry: Entry): Parameters<SignatureOf<Entry>>[] {
    return calls.filter(({ channel }) => channel === channelOf(entry)).map(({ args }) => args as never)
  },

  push<Payload extends unknown[]>(push: Push<Payload>, ...payload: NoInfer<Payload>): void {
    deliver(push.channel, payload)
  },

  reset(): void {
    handlers.clear()
    calls = []
    this.settings = {}
    this.handle(settings.getAll, () => ({ ...this.settings }))
    this.handle(settings.set, (key, value) => {
      this.settings[key] = value
      this.push(settings.onSettingsChanged, { key, value })
    })
  },
}

function channelOf(entry: Operation): string {
  const call = callOf(entry)
  if (!call) throw new Error('This operation sends nothing to the main process')
  return call.channel
}

async function request(channel: string, args: unknown[]): Promise<unknown> {
  calls.push({ channel, args: structuredClone(args) })
  const handler = handlers.get(channel)
  if (!handler) throw new AppError(NO_HANDLER, `Nothing serves ${channel}`)
  return structuredClone(await handler(...(args as never[])))
}

fakeDesktop.reset()
installBridge(
  {
    launchValues,
    request,
    send: (channel, args) => void request(channel, args).catch(() => {}),
    receive: (onPush) => {
      deliver = onPush
    },
    nameFile: (file) => (file as File).webkitRelativePath || (file as File).name,
    takeFile: () => undefined,
  },
  globalThis,
)
