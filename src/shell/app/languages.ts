/** Language tags, the most wanted first; never empty. `de_DE.UTF-8` becomes `de-DE`. */
export function preferredLanguages(environment: NodeJS.ProcessEnv): string[] {
  const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = environment
  const tags = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || '']
    .map((locale) => locale.replace(/[.@].*/, '').replace('_', '-'))
    .filter((tag) => /^[a-z]{2,3}(-\w+)?$/.test(tag))
  return tags.length > 0 ? [...new Set(tags)] : [Intl.DateTimeFormat().resolvedOptions().locale]
}
