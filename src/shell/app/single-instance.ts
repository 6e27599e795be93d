import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { chmodSync, linkSync, mkdirSync, rmdirSync, rmSync, statSync } from 'node:fs'
import { connect, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { becomesTrueWithin } from '@node/waiting'
import { AppError, errorCode, errorMessage } from '@shared/errors'
import { parseJson } from '@shared/json'
import { SECOND } from '@shared/time/durations'

/** The first instance may be busy with its start, or shutting down. */
const TIMEOUT_MS = 20 * SECOND
const ABANDONED_GUARD_MS = 5 * SECOND
/** A socket's address holds 103 bytes on macOS; we add a process id to ours. */
const LONGEST_SOCKET_PATH = 94
const TAKEN = 'taken'
const ANY_PROCESS = 0xffffffff

export interface InstanceLock {
  release(): void
}

/**
 * Null when another instance has the folder and took our arguments. `onSecondInstance` returns false while this
 * instance is ending: the new process then waits for the lock.
 */
export async function takeInstanceLock(
  folder: string,
  argv: string[],
  onSecondInstance: (argv: string[]) => boolean,
): Promise<InstanceLock | null> {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const address = lockAddress(folder)
  const server = createServer((socket) => hear(socket, onSecondInstance)).unref()
  const isSettled = await becomesTrueWithin(
    TIMEOUT_MS,
    // Without writing anything first: on a full disk, the other instance can still come forward.
    async () => (await forwardCommandLine(address, argv)) || (await claim(server, address)),
  )
  if (!isSettled)
    throw new AppError('INSTANCE_NOT_ANSWERING', 'The application is already running but does not answer.')
  if (!server.listening) return null
  return {
    release() {
      if (process.platform !== 'win32') rmSync(address, { force: true })
      server.close()
    },
  }
}

function lockAddress(folder: string): string {
  const name = `instance-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const inFolder = join(folder, 'instance.sock')
  return Buffer.byteLength(inFolder) <= LONGEST_SOCKET_PATH
    ? inFolder
    : join(process.env.XDG_RUNTIME_DIR ?? tmpdir(), name)
}

/** The socket listens under a name of its own first, and `link` gives the shared name to exactly one process. */
async function claim(server: Server, address: string): Promise<boolean> {
  const isWindows = process.platform === 'win32'
  const own = isWindows ? address : `${address}.${process.pid}`
  try {
    if (!isWindows) rmSync(own, { force: true })
    await once(server.listen(own), 'listening')
    if (isWindows) return true
    chmodSync(own, 0o600)
    linkSync(own, address)
    rmSync(own)
    return true
  } catch (error) {
    server.close()
    if (errorCode(error) === 'EEXIST' || errorCode(error) === 'EADDRINUSE') return false
    throw error
  }
}

async function forwardCommandLine(address: string, argv: string[]): Promise<boolean> {
  const socket = connect(address).setTimeout(TIMEOUT_MS, () => socket.destroy())
  try {
    await once(socket, 'connect')
    if (process.platform === 'win32') await giveForegroundAway()
    socket.write(`${JSON.stringify(argv)}\n`)
    return (await text(socket)) === TAKEN
  } catch (error) {
    if (errorCode(error) === 'ECONNREFUSED') await removeDeadSocket(address)
    return false
  }
}

/** The other instance shows its window, and Windows lets only the program come to the front that the person has just started. */
async function giveForegroundAway(): Promise<void> {
  try {
    const { default: koffi } = await import('koffi')
    koffi.load('user32.dll').func('int AllowSetForegroundWindow(uint32)')(ANY_PROCESS)
  } catch (error) {
    console.warn('[Shell] the running instance may stay in the background:', errorMessage(error))
  }
}

/** Only the holder of the guard may look and remove, or it could remove the socket that another start has just made. */
async function removeDeadSocket(address: string): Promise<void> {
  const guard = `${address}.guard`
  try {
    mkdirSync(guard)
  } catch {
    const takenAt = statSync(guard, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Math.abs(Date.now() - takenAt) > ABANDONED_GUARD_MS) rmSync(guard, { recursive: true, force: true })
    return
  }
  const probe = connect(address)
  const failure = await once(probe, 'connect').catch((error) => error)
  probe.destroy()
  if (errorCode(failure) === 'ECONNREFUSED') rmSync(address, { force: true })
  rmdirSync(guard)
}

function hear(socket: Socket, onSecondInstance: (argv: string[]) => boolean): void {
  let line = ''
  socket.on('error', () => socket.destroy())
  socket.setEncoding('utf8').on('data', (chunk) => {
    line += chunk
    if (!line.endsWith('\n')) return
    const argv = parseJson(line)
    const isTaken = Array.isArray(argv) && onSecondInstance(argv.map(String))
    socket.end(isTaken ? TAKEN : '')
  })
}
