import { desktop } from '@renderer/lib/desktop'
import { postEvent } from '@renderer/lib/reports/events'
import { openLoopback } from './loopback'
import { type NativeSystemAudioBridge, NativeSystemAudioSwitch, type ReportEvent } from './native-switch'
import { SwitchableSystemAudio } from './switchable'

export interface SystemAudio {
  /** Stopping its track releases every source behind it. */
  stream: MediaStream
  getPath(): 'chromium' | 'native'
}

/** The computer's sound from the source that suits this computer, or null. Never rejects. */
export async function acquireSystemAudio(
  chromiumLoopback: () => Promise<MediaStream | null> = openLoopback,
  { bridge = desktop.nativeSystemAudio, report = postEvent, isExtended = isScreenExtended() }: Dependencies = {},
): Promise<SystemAudio | null> {
  const planning = bridge.getPlan().catch(() => null)
  // Of several screens the browser asks the person for one, even for the sound. So there it comes last.
  const mayOpenLoopback = async () => !isExtended || !(await planning)?.candidates.length
  const openingLoopback = mayOpenLoopback().then((mayOpen) => (mayOpen ? chromiumLoopback() : null))
  const [plan, loopback] = await Promise.all([planning, openingLoopback])
  // The switch delays the sound a little, which costs the echo canceller reach. So it is used only with a helper.
  if (!plan?.candidates.length || (loopback && plan.primary === 'chromium')) return fromLoopback(loopback)

  const output = new SwitchableSystemAudio()
  const nativeSwitch = new NativeSystemAudioSwitch(bridge, plan, output, report)
  output.onDispose = () => nativeSwitch.stop()
  if (loopback) output.attachChromium(loopback)
  // A helper takes seconds to start. Meanwhile the loopback is recorded, where there is one.
  const starting = nativeSwitch.start()
  if (!loopback && !(await starting)) return isExtended ? fromLoopback(await chromiumLoopback()) : null
  return { stream: output.stream, getPath: () => (output.isNative ? 'native' : 'chromium') }
}

function fromLoopback(stream: MediaStream | null): SystemAudio | null {
  return stream && { stream, getPath: () => 'chromium' }
}

/** Whether there is more than one. */
function isScreenExtended(): boolean {
  return 'isExtended' in screen && screen.isExtended === true
}

interface Dependencies {
  bridge?: NativeSystemAudioBridge
  report?: ReportEvent
  isExtended?: boolean
}
