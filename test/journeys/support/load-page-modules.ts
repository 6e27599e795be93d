import type { Page } from 'playwright-core'

declare global {
  /** For code that `page.evaluate` runs in the page. */
  var pageModules: typeof import('./page-modules')
}

/** Needs `controlled`, and has to be called again after a reload. */
export async function loadPageModules(page: Page): Promise<void> {
  // As text, because the test runner rewrites an `import()` in a function.
  await page.evaluate(`import('/pages/page-modules.js').then((modules) => { globalThis.pageModules = modules })`)
}
