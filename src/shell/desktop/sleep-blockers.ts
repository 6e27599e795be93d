import { errorMessage } from '@shared/errors'
import type { ShellDesktop, SleepKind } from '../api'
import type { Address, Bus } from './bus'

/** Lets the computer sleep again. */
export type Release = () => unknown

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

/** `take` gives null where the desktop has no such service. */
export function createSleepBlockers(
  take: (kind: SleepKind, reason: string) => Promise<Release | null>,
): ShellDesktop['sleep'] {
  return {
    block(kind, reason) {
      const warn = (error: unknown) => console.warn(`[Desktop] the ${kind} sleep blocker failed:`, errorMessage(error))
      const taken = take(kind, reason).catch(warn)
      return () => void taken.then((release) => release?.()).catch(warn)
    },
  }
}

/** The desktop drops the inhibitors of a connection that closes. */
export async function inhibitSleep(bus: Bus, kind: SleepKind, appName: string, reason: string): Promise<Release> {
  for (const { releasedBy, flags, ...address } of INHIBITORS[kind]) {
    const request = flags
      ? bus.callPatiently<[number]>(address, 'Inhibit', 'susu', appName, 0, reason, flags)
      : bus.callPatiently<[number]>(address, 'Inhibit', 'ss', appName, reason)
    const reply = await request.catch(() => null)
    if (reply) return () => bus.call(address, releasedBy, 'u', reply[0])
  }
  throw new Error('no service of this desktop takes one')
}
