/** Page code that journeys call directly. Only the controlled build has this entry; it shares its modules with the page. */

export { getBreadcrumbs } from '@renderer/lib/errors/reporting'
export { isCurrentSession } from '@renderer/lib/recovery/current-sessions'
