import { useSearchParams } from 'react-router'

/** The pages of the Local Mode tab, each with the value of `?section=` that opens it. */
export const LOCAL_MODE_SECTIONS = { overview: 'local', models: 'models', try: 'try', advanced: 'advanced' } as const

export type LocalModePage = keyof typeof LOCAL_MODE_SECTIONS

export const LOCAL_MODE_PAGES = Object.keys(LOCAL_MODE_SECTIONS) as LocalModePage[]

/** The page that the address names, and how to go to another. */
export function useLocalModePage(): [LocalModePage, (page: LocalModePage) => void] {
  const [query, setQuery] = useSearchParams()
  const current = LOCAL_MODE_PAGES.find((page) => LOCAL_MODE_SECTIONS[page] === query.get('section')) ?? 'overview'
  return [
    current,
    (page) => setQuery({ ...Object.fromEntries(query), section: LOCAL_MODE_SECTIONS[page] }, { replace: true }),
  ]
}
