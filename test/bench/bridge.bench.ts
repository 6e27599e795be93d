/** The bridge against a bare `ws` and `msgpackr` echo, from the same page of the same browser. */
import { once } from 'node:events'
import { cpSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deferred } from '@shared/deferred'
import { createShell } from '@shell/create-shell'
import { removeFolder } from '@test/fixtures/remove-folder'
import { Packr } from 'msgpackr'
import { WebSocketServer } from 'ws'
import { compare, type Figure } from './figures'

const ROUNDS = 21
/**
 * 100 chunks of 262,144 bytes are 26,214,400 bytes; if they return in 100 ms, `megabytesASecond`
 * gives about 262 MB/s.
 */
const CHUNK_BYTES = 256 * 1024

/**
 * The page has both ways to echo a value, and two measurements that take either by name. Bare
 * replies carry no id: the oldest entry in `waiting` gets the next reply, which works because a
 * WebSocket keeps the order and the server answers each message at once. Round trips run one at a
 * time, chunks all together.
 */
const pageFor = (port: number) => `<!doctype html><script src="msgpackr.js"></script><script>
  const packr = new msgpackr.Packr()
  const socket = new WebSocket('ws://localhost:${port}')
  const opened = new Promise((resolve) => socket.onopen = resolve)
  const waiting = []
  socket.binaryType = 'arraybuffer'
  socket.onmessage = ({ data }) => waiting.shift()(packr.unpack(new Uint8Array(data)))
  const echoes = {
    bare: (value) => new Promise((resolve) => { waiting.push(resolve); socket.send(packr.pack(value)) }),
    ours: (value) => bridge.request('echo', [value]),
  }

  async function roundTripMs(way) {
    await opened
    const start = performance.now()
    for (let index = 0; index < 500; index++) await echoes[way]({ key: 'language', index })
    return (performance.now() - start) / 500
  }

  async function megabytesASecond(way) {
    const chunk = new Uint8Array(${CHUNK_BYTES})
    const start = performance.now()
    await Promise.all(Array.from({ length: 100 }, () => echoes[way](chunk)))
    return (100 * chunk.length) / 1000 / (performance.now() - start)
  }
</script>`

export default async function (): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-bench-'))
  const echo = await startBareEcho()
  // The echo server must be listening by now, since its port is written into the page.
  writeApplication(folder, (echo.address() as AddressInfo).port)
  // The shell calls this instead of ending the process, so the benchmark can clean up and return
  // its figures.
  const exited = deferred()
  const facts = { name: 'Bench', version: '1', isPackaged: false, applicationFolder: folder }
  const { app, pages, windows } = createShell({ ...facts, exit: exited.resolve })
  app.setFolder('userData', join(folder, 'user-data'))
  // The counterpart of the bare server: it hands the value back unchanged.
  pages.handle('echo', (_caller, value) => value)
  try {
    await app.start({ headless: true })
    const { page } = windows.create({
      content: { file: 'pages/index.html' },
      bridge: true,
      bounds: { width: 600, height: 400 },
    })
    const measure = (name: string) => {
      // Builds a call such as `roundTripMs('ours')` as text, because these functions exist only in
      // the page.
      const run = (way: string) => () => page.evaluate(`${name}('${way}')`).then(Number)
      return compare(ROUNDS, run('ours'), run('bare'))
    }
    // Has to come before the throughput: `roundTripMs` waits until the bare socket is open, and
    // `megabytesASecond` relies on that.
    const trip = await measure('roundTripMs')
    const flow = await measure('megabytesASecond')
    const tripDetail = `${trip.ours.toFixed(3)} ms against ${trip.baseline.toFixed(3)} ms`
    const flowDetail = `${flow.ours.toFixed(0)} MB/s each way against ${flow.baseline.toFixed(0)} MB/s`
    // A round trip is a time, so its ratio has an upper limit; throughput is a rate, so its ratio
    // has a lower one.
    return [
      { name: 'round trip', value: trip.ratio, unit: '×', atMost: 1.2, detail: tripDetail },
      { name: 'throughput', value: flow.ratio, unit: '×', atLeast: 0.8, detail: flowDetail },
    ]
  } finally {
    app.quit()
    // The user data is inside the folder, so the shell has to be gone before the folder is
    // removed.
    await exited.promise
    echo.close()
    await removeFolder(folder)
  }
}

async function startBareEcho(): Promise<WebSocketServer> {
  // Messages are unpacked and packed again rather than returned as bytes, so the baseline pays for
  // msgpack on both ends.
  const packr = new Packr()
  // Port 0 lets the system pick a free one, which is known once the server listens.
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('connection', (socket) =>
    socket.on('message', (data: Buffer) => socket.send(packr.pack(packr.unpack(data)))),
  )
  await once(server, 'listening')
  return server
}

/**
 * Lays out the small application that the shell runs. The folder must be new, as `mkdirSync` fails
 * on one that exists. The build folder comes from the environment, and the path into node_modules
 * is relative, so the benchmark has to start in the root of the project.
 */
function writeApplication(folder: string, echoPort: number): void {
  for (const name of ['pages', 'preload']) mkdirSync(join(folder, name))
  cpSync(join(String(process.env.QUORVEL_BUILD_DIR), 'preload/shell.js'), join(folder, 'preload/shell.js'))
  cpSync('node_modules/msgpackr/dist/index.min.js', join(folder, 'pages/msgpackr.js'))
  // The page calls `bridge.request`, so the name on `window` must be the same.
  writeFileSync(join(folder, 'preload/bridge.js'), 'window.bridge = transport')
  writeFileSync(join(folder, 'pages/index.html'), pageFor(echoPort))
}
