import { isUiLanguage, SOURCE_LANGUAGE, type UiLanguage } from './languages'

/** Messages by `namespace.key`. A file is an outside input, so nothing is known of its values. */
export type Catalogue = Record<string, unknown>
type CatalogueSource = () => Promise<Catalogue>

const files = import.meta.glob<Catalogue>('../../generated/app-language/*.json', { import: 'default' })

/** Where each language's catalogue comes from. A language that is not here shows English. */
export const catalogueSources = new Map<UiLanguage, CatalogueSource>()
for (const [path, source] of Object.entries(files)) {
  const language = path.match(/(\w+)\.json$/)?.[1]
  if (isUiLanguage(language)) catalogueSources.set(language, source)
}

export function hasCatalogue(language: UiLanguage): boolean {
  return language === SOURCE_LANGUAGE || catalogueSources.has(language)
}

/** Returns undefined when the catalogue has no usable message under the id. */
export function findMessage(catalogue: Catalogue, id: string): string | undefined {
  const message = catalogue[id]
  return typeof message === 'string' ? message : undefined
}
