import type { SeenRequest } from '@cloud/http/observe'
import type { TestCloud } from '@test/fixtures/cloud'

/** The addresses to which bytes went again although storage had confirmed them. */
export function sentAgain(cloud: TestCloud): string[] {
  const confirmed = new Set<string>()
  const isRepeated = ({ method, path, status }: SeenRequest) => {
    if (method !== 'PUT' || !path.includes('/storage/')) return false
    if (confirmed.has(path)) return true
    if (status === 200) confirmed.add(path)
    return false
  }
  return cloud.requests.filter(isRepeated).map(({ path }) => path)
}
