import { resolve } from 'node:path'
import { parseArgs } from 'node:util'

export interface Switches {
  headless: boolean
  inspectPages: boolean
  userDataDir?: string
  fakeMicrophone?: string
}

/** Other arguments are let through: the system adds its own, and links. */
export function parseSwitches(args: string[]): Switches {
  const { values } = parseArgs({
    args,
    strict: false,
    options: {
      headless: { type: 'boolean' },
      'inspect-pages': { type: 'boolean' },
      'user-data-dir': { type: 'string' },
      'fake-microphone': { type: 'string' },
    },
  })
  const pathOf = (value: unknown) => (typeof value === 'string' && value ? resolve(value) : undefined)
  return {
    headless: values.headless === true,
    inspectPages: values['inspect-pages'] === true,
    userDataDir: pathOf(values['user-data-dir']),
    fakeMicrophone: pathOf(values['fake-microphone']),
  }
}
