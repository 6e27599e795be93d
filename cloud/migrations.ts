import type { Migration } from '@cloud/store/migrate'

const files = import.meta.glob<string>('./areas/*/migrations/*.sql', { query: '?raw', import: 'default', eager: true })

/** Every area's migrations. After a release, a file is neither edited, renamed nor moved. */
export const MIGRATIONS: Migration[] = Object.entries(files).map(([path, sql]) => {
  const [, , area = '', , file = ''] = path.split('/')
  return { area, name: file.replace(/\.sql$/, ''), sql }
})
