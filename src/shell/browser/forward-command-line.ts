import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import type { BrowserProcess } from '@node/browser/browser-process'
import { profileSwitches } from '@node/browser/switches'

/**
 * Gives the running browser a command line, as starting it again would. The protocol has no command for a window
 * without tabs and address bar, but a command line has. Telling its socket directly saves the second start's 120 ms.
 */
export async function forwardCommandLine(
  { program, profileFolder }: BrowserProcess,
  switches: string[],
): Promise<void> {
  const args = [...profileSwitches(profileFolder), ...switches]
  if (await tellSocket(profileFolder, [program.path, ...args]).catch(() => false)) return
  await once(spawn(program.path, args, { env: program.environment, stdio: 'ignore' }), 'spawn')
}

async function tellSocket(profileFolder: string, commandLine: string[]): Promise<boolean> {
  const socket = connect(await readlink(join(profileFolder, 'SingletonSocket')))
  socket.end(['START', profileFolder, ...commandLine].join('\0'))
  return (await text(socket)) === 'ACK'
}
