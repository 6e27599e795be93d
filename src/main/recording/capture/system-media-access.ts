/** Asks the system through its own programs. They are our children, like the browser, and share its permissions. */

import { runProgram } from '@node/processes/run'
import type { Platform } from '@shared/launch-values'
import { MINUTE, SECOND } from '@shared/time/durations'
import type { MediaAccessApi } from './media-access'

const CONSENT_STORE = 'Software\\Microsoft\\Windows\\CurrentVersion\\CapabilityAccessManager\\ConsentStore\\microphone'
/** The three switches of Windows' privacy settings: for this computer, for this person, and for programs like a browser. */
const WINDOWS_CONSENT_KEYS = [`HKLM\\${CONSENT_STORE}`, `HKCU\\${CONSENT_STORE}`, `HKCU\\${CONSENT_STORE}\\NonPackaged`]

/**
 * The list follows the numbers of AVFoundation's authorization status, which serve as its index: 0
 * is 'not-determined' and 3 is 'authorized'.
 */
const MAC_IMPORTS = `
  ObjC.import('AVFoundation'); ObjC.import('CoreGraphics')
  ObjC.bindFunction('CGPreflightScreenCaptureAccess', ['bool', []])
  ObjC.bindFunction('CGRequestScreenCaptureAccess', ['bool', []])
  const devices = $.NSClassFromString('AVCaptureDevice')
  const microphoneStatus = () =>
    ['not-determined', 'restricted', 'denied', 'authorized'][devices.authorizationStatusForMediaType('soun')]`

/**
 * osascript prints the value of the last expression, so each script ends with what its caller
 * reads. The request for the microphone returns before the person has answered, hence the loop
 * that looks again every 0.2 seconds.
 */
const MAC_SCRIPTS = {
  microphone: `microphoneStatus().replace('authorized', 'granted')`,
  screen: `$.CGPreflightScreenCaptureAccess() ? 'granted' : 'denied'`,
  askForMicrophone: `
    devices.requestAccessForMediaTypeCompletionHandler('soun', () => {})
    while (microphoneStatus() === 'not-determined') delay(0.2)
    microphoneStatus()`,
  askForScreen: '$.CGRequestScreenCaptureAccess()',
}

export function systemMediaAccess(platform: Platform): MediaAccessApi {
  return {
    getStatus: (kind) => (platform === 'win32' ? readWindowsConsent() : runMacScript(MAC_SCRIPTS[kind])),
    // A person may take a while to answer, so this script gets five minutes in place of ten
    // seconds. It ends with the raw status, which is why the word here is 'authorized' and not
    // 'granted'.
    askForMicrophone: async () => (await runMacScript(MAC_SCRIPTS.askForMicrophone, 5 * MINUTE)) === 'authorized',
    askForScreen: () => runMacScript(MAC_SCRIPTS.askForScreen),
  }
}

async function runMacScript(script: string, timeoutMs = 10 * SECOND): Promise<string> {
  const args = ['-l', 'JavaScript', '-e', `${MAC_IMPORTS};\n${script}`]
  return (await runProgram('osascript', args, { timeoutMs })).stdout.trim()
}

async function readWindowsConsent(): Promise<string> {
  const read = async (key: string) =>
    (await runProgram('reg', ['query', key, '/v', 'Value'], { timeoutMs: 10 * SECOND })).stdout
  const values = (await Promise.all(WINDOWS_CONSENT_KEYS.map(read))).join()
  // One switch that is off outweighs the others, so Deny is looked for first: Allow, Deny, Allow
  // gives 'denied'. When neither word turns up, the answer is 'unknown'.
  if (/\bDeny\b/.test(values)) return 'denied'
  return /\bAllow\b/.test(values) ? 'granted' : 'unknown'
}
