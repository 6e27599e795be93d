/** An installed copy ignores `--inspect-pages`. A test reaches its windows by giving it a browser that opens the port. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { findBrowser } from '@node/browser/find-browser'

/** Returns the value for `QUORVEL_BROWSER`. */
export function installInspectableBrowser(home: string): string {
  const program = join(home, 'inspectable-browser')
  const script = `#!/bin/sh\nexec '${findBrowser('linux', process.env)}' --remote-debugging-port=0 "$@"\n`
  writeFileSync(program, script, { mode: 0o755 })
  return program
}

export function readInspectAddress(userDataDir: string): string | undefined {
  const file = join(userDataDir, 'browser', 'DevToolsActivePort')
  return existsSync(file) ? `http://127.0.0.1:${Number.parseInt(readFileSync(file, 'utf8'), 10)}` : undefined
}
