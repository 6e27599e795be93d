/*
 * Checks that an environment with installed locales comes back as the same object, and that a
 * missing or unknown locale, even for one category, adds `LC_ALL`.
 */
import { expect, test } from 'vitest'
import { withInstalledLocale } from './languages'

test('a browser gets a locale that is installed, so that it can pick files with any name', async () => {
  const { PATH } = process.env
  const installed = { PATH, LANG: 'C.UTF-8' }
  expect(await withInstalledLocale(installed)).toBe(installed)
  for (const environment of [
    { PATH },
    { PATH, LANG: 'xx_YY.UTF-8' },
    { PATH, LANG: 'C.UTF-8', LC_TIME: 'xx_YY.UTF-8' },
  ]) {
    expect(await withInstalledLocale(environment)).toMatchObject({ LC_ALL: 'C.UTF-8' })
  }
})
