/** What other programs do: the titles of their windows, and who uses the microphone. */
import type { MicrophoneUser } from '../../api'
import { listWindows } from './browser-windows'
import { closeRegistryKey, enumRegistryKeys, getRegistryValue, getWindowText, openRegistryKey } from './native'

const LONGEST_TITLE = 512
const LONGEST_KEY_NAME = 256
/** Windows notes here when each program began and stopped. Those from its store stand beside the list of the others. */
const MICROPHONE = 'Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone'
const CURRENT_USER = -0x7fffffff
const MAY_READ = 0x20019
const EIGHT_BYTES = 0x48

export function listTitles(): string[] {
  const text = Buffer.alloc(LONGEST_TITLE * 2)
  return listWindows()
    .map((window) => text.toString('utf16le', 0, getWindowText(window, text, LONGEST_TITLE) * 2))
    .filter(Boolean)
}

export function listMicrophoneUsers(): MicrophoneUser[] {
  return [MICROPHONE, `${MICROPHONE}\\NonPackaged`].flatMap(readUsers)
}

function readUsers(path: string): MicrophoneUser[] {
  const opened = [0]
  if (openRegistryKey(CURRENT_USER, path, 0, MAY_READ, opened)) return []
  const [key] = opened
  const name = Buffer.alloc(LONGEST_KEY_NAME * 2)
  const users: MicrophoneUser[] = []
  for (let index = 0; ; index++) {
    const length = [LONGEST_KEY_NAME]
    if (enumRegistryKeys(key, index, name, length, null, null, null, null)) break
    const program = name.toString('utf16le', 0, Number(length[0]) * 2)
    const time = Buffer.alloc(8)
    const isKnown = getRegistryValue(key, program, 'LastUsedTimeStop', EIGHT_BYTES, null, time, [time.length]) === 0
    if (isKnown) users.push({ program, stoppedAt: time.readBigUInt64LE() })
  }
  closeRegistryKey(key)
  return users
}
