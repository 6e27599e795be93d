/** `npm run dev`: runs the application and follows the sources. Pages are reloaded; any other change restarts it. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { watch } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { buildDir, projectDir, SOURCE_FOLDERS } from './project.mjs'

/** An editor or `git` changes several files in a row. */
const QUIET_MS = 100

await import('./setup.mjs')
const { WebSocket } = await import('ws')

/** @type {ReturnType<typeof startApplication> | undefined} */
let application
let needsRestart = true
let updating = update()
/** @type {NodeJS.Timeout | undefined} */
let quietTimer

for (const folder of SOURCE_FOLDERS) {
  watch(join(projectDir, folder), { recursive: true }, (_event, file) => {
    if (!file || /\.test\.|\.md$|~$|(^|[\\/])\./.test(file)) return
    needsRestart ||= !(folder === 'src' && file.startsWith('renderer'))
    clearTimeout(quietTimer)
    quietTimer = setTimeout(() => {
      updating = updating.then(update)
    }, QUIET_MS)
  })
}
process.on('exit', () => application?.kill())
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit())

async function update() {
  const isRestart = needsRestart
  needsRestart = false
  const build = spawn(process.execPath, [join(projectDir, 'scripts/build.mjs')], { stdio: 'inherit' })
  const [exitCode] = await once(build, 'exit')
  if (exitCode !== 0) {
    needsRestart ||= isRestart
  } else if (isRestart || !application) {
    await application?.stop()
    application = startApplication()
  } else {
    await application.reloadPages().catch((error) => console.error(`The pages were not reloaded: ${error.message}`))
  }
}

function startApplication() {
  const args = [join(buildDir, 'main/index.js'), '--inspect-pages', ...process.argv.slice(2)]
  const child = spawn(process.execPath, args, { cwd: process.env.INIT_CWD, stdio: ['ignore', 'pipe', 'inherit'] })
  let inspectUrl = ''
  createInterface(child.stdout).on('line', (line) => {
    inspectUrl = line.match(/^pages: (\S+)$/)?.[1] ?? inspectUrl
    console.log(line)
  })
  // Quitting the application ends the session; after a crash, the next change starts it again.
  const onExit = (/** @type {number | null} */ exitCode) => {
    if (exitCode === 0) process.exit()
    application = undefined
  }
  child.on('exit', onExit)

  return {
    kill: () => child.kill(),
    async stop() {
      child.off('exit', onExit).kill()
      await once(child, 'exit')
    },
    async reloadPages() {
      /** @type {{ url: string, webSocketDebuggerUrl: string }[]} */
      const targets = await (await fetch(`${inspectUrl}/json`)).json()
      for (const target of targets.filter(({ url }) => url.includes('/pages/'))) {
        const socket = new WebSocket(target.webSocketDebuggerUrl)
        await once(socket, 'open')
        socket.send(JSON.stringify({ id: 1, method: 'Page.reload' }))
        await once(socket, 'message')
        socket.close()
      }
    },
  }
}
