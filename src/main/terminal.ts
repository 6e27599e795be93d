/** The few lines for the person who started the application from a terminal. Everything else goes to the log. */

export function printLine(text: string): void {
  process.stdout.write(`${text}\n`)
}

export function printError(text: string): void {
  process.stderr.write(`${text}\n`)
}
