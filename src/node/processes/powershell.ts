/** Windows PowerShell, which is on every Windows and compiles C#. */

/** At the start of a script that answers with names or paths. Else they come in the old character set of the console. */
export const ANSWER_IN_UTF8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8; '

interface SourceOptions {
  /** Windows of its own need a single-threaded one (STA). */
  apartment: 'MTA' | 'STA'
  /** Beyond those that every program has. */
  assemblies?: string[]
}

/**
 * For `powershell.exe`: compiles a source file and calls `Run` of its class with these texts. The execution policy does
 * not hold for a command. After one that has failed PowerShell would still wait for its input to close.
 */
export function runSourceArgs(
  sourcePath: string,
  className: string,
  args: string[],
  { apartment, assemblies = [] }: SourceOptions,
): string[] {
  const references = assemblies.length > 0 ? ` -ReferencedAssemblies ${assemblies.map(psQuote)}` : ''
  const run = `[${className}]::Run(@(${args.map(psQuote)}))`
  const script = `Add-Type -Path ${psQuote(sourcePath)}${references}; ${run}; Stop-Process -Id $PID`
  return ['-NoProfile', '-NonInteractive', `-${apartment}`, '-Command', script]
}

/** PowerShell ends a text at a typographic apostrophe too. */
export function psQuote(text: string): string {
  return `'${text.replace(/['‘’‚‛]/g, '$&$&')}'`
}
