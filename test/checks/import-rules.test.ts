import { expect, test } from 'vitest'
import { findFileViolation, findPackageViolation, preferredSpecifier } from '../../scripts/import-rules.mjs'

test.each([
  ['src/main/tray/menu.ts', 'src/main/database/settings.ts', null],
  ['src/main/database/settings.ts', 'src/main/tray/menu.ts', 'src/main/tray/ comes after src/main/database/'],
  ['src/main/session.ts', 'src/main/settings.ts', 'comes after'],
  ['src/main/database/settings.test.ts', 'src/main/tray/menu.ts', null],
  ['src/renderer/app/App.tsx', 'src/main/session.ts', 'only through the bridge'],
  ['src/renderer/pages/ask/AskPage.tsx', 'src/renderer/pages/home/Ways.tsx', 'are independent'],
  ['src/renderer/components/ui/Button.tsx', 'src/renderer/lib/desktop.ts', 'The UI kit knows no store'],
  ['src/shell/api/app.ts', 'test/fixtures/shell.ts', 'knows nothing of the application'],
])('%s importing %s', (file, target, advice) => {
  expect(findFileViolation(file, target)).toEqual(advice && expect.stringContaining(advice))
})

test('code that runs in pages imports nothing of Node.js', () => {
  expect(findPackageViolation('src/shared/json.ts', 'node:fs')).toContain('no Node.js')
  expect(findPackageViolation('src/main/session.ts', 'node:fs')).toBeNull()
})

test.each([
  ['src/main/tray/icon', './icon'],
  ['src/main/window/push', '@main/window/push'],
])('the tray imports %s as %s', (module, specifier) => {
  expect(preferredSpecifier('src/main/tray/menu.ts', `${module}.ts`, module)).toBe(specifier)
})
