import { runProgram } from '@node/processes/run'
import { SECOND } from '@shared/time/durations'

/** Language tags, the most wanted first; never empty. `de_DE.UTF-8` becomes `de-DE`. */
export function preferredLanguages(environment: NodeJS.ProcessEnv): string[] {
  const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = environment
  const tags = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || '']
    .map((locale) => locale.replace(/[.@].*/, '').replace('_', '-'))
    .filter((tag) => /^[a-z]{2,3}(-\w+)?$/.test(tag))
  // Most of `Intl` takes 20 ms to load, for which the browser would wait. This part takes none.
  return tags.length > 0 ? [...new Set(tags)] : [new Intl.PluralRules().resolvedOptions().locale]
}

/**
 * With a locale that is not installed, the browser knows only ASCII: a chosen or dropped file whose name has an umlaut
 * never reaches the page, without a word.
 */
export async function withInstalledLocale(environment: NodeJS.ProcessEnv): Promise<NodeJS.ProcessEnv> {
  const charmap = runProgram('locale', ['charmap'], { env: environment, timeoutMs: 2 * SECOND })
  // One missing part, such as the format of dates, is enough for the browser to take none. That is said on stderr.
  const { stdout, stderr } = await charmap.catch(() => ({ stdout: '', stderr: '' }))
  return stdout.startsWith('ANSI') || stderr ? { ...environment, LC_ALL: 'C.UTF-8' } : environment
}
