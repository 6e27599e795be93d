import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { errorMessage } from '@shared/errors'
import type { ShellApp, ShellDesktop, SleepKind } from '../api'
import type { Address, Bus } from './bus'

type Release = () => unknown

interface Inhibitor extends Address {
  releasedBy: string
  /** Only GNOME's session manager takes these. */
  flags?: number
}

const GNOME = {
  service: 'org.gnome.SessionManager',
  path: '/org/gnome/SessionManager',
  interface: 'org.gnome.SessionManager',
  releasedBy: 'Uninhibit',
}

/** Desktops differ in which of these they run. The first that answers is used. */
const INHIBITORS: Record<SleepKind, Inhibitor[]> = {
  display: [
    { ...GNOME, flags: 8 },
    {
      service: 'org.freedesktop.ScreenSaver',
      path: '/org/freedesktop/ScreenSaver',
      interface: 'org.freedesktop.ScreenSaver',
      releasedBy: 'UnInhibit',
    },
  ],
  system: [
    { ...GNOME, flags: 4 },
    {
      service: 'org.freedesktop.PowerManagement',
      path: '/org/freedesktop/PowerManagement/Inhibit',
      interface: 'org.freedesktop.PowerManagement.Inhibit',
      releasedBy: 'UnInhibit',
    },
  ],
}

export function createSleepBlockers(
  { name, platform }: Pick<ShellApp, 'name' | 'platform'>,
  sessionBus: Promise<Bus | null>,
): ShellDesktop['sleep'] {
  async function take(kind: SleepKind, reason: string): Promise<Release | null> {
    if (platform === 'darwin') return holdWhileRunning('caffeinate', [kind === 'display' ? '-d' : '-i', 'cat'])
    if (platform === 'win32') return holdWhileRunning('powershell.exe', ['-NoProfile', '-Command', windowsScript(kind)])
    const bus = await sessionBus
    return bus && inhibit(bus, kind, name, reason)
  }

  return {
    block(kind, reason) {
      const warn = (error: unknown) => console.warn(`[Desktop] the ${kind} sleep blocker failed:`, errorMessage(error))
      const taken = take(kind, reason).catch(warn)
      return () => void taken.then((release) => release?.()).catch(warn)
    },
  }
}

/** The desktop drops the inhibitors of a connection that closes. */
async function inhibit(bus: Bus, kind: SleepKind, appName: string, reason: string): Promise<Release> {
  for (const { releasedBy, flags, ...address } of INHIBITORS[kind]) {
    const request = flags
      ? bus.call<[number]>(address, 'Inhibit', 'susu', appName, 0, reason, flags)
      : bus.call<[number]>(address, 'Inhibit', 'ss', appName, reason)
    const reply = await request.catch(() => null)
    if (reply) return () => bus.call(address, releasedBy, 'u', reply[0])
  }
  throw new Error('no service of this desktop takes one')
}

/** The program runs until its input ends, which a kill of this process brings about too. */
async function holdWhileRunning(program: string, args: string[]): Promise<Release> {
  const child = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true })
  await once(child, 'spawn')
  return () => child.stdin.destroy()
}

function windowsScript(kind: SleepKind): string {
  // ES_CONTINUOUS with ES_DISPLAY_REQUIRED or ES_SYSTEM_REQUIRED.
  const state = 0x80000000 + (kind === 'display' ? 2 : 1)
  const declaration = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);'
  return `(Add-Type -Name Power -PassThru -MemberDefinition '${declaration}')::SetThreadExecutionState(${state}); [Console]::In.ReadToEnd()`
}
