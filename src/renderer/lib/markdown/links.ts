import { launchValues } from '@renderer/lib/desktop'

const HELP_PAGE = /^\/help(?:$|[?#])/
const SETTINGS_SECTION = /^\/settings\?section=[a-z-]+$/
const KNOWLEDGE_BASE_ARTICLE = /^\/app\/knowledge-base\/([^/?#]+)\/?(?:$|[?#])/
const SAFE_PROTOCOLS = ['http:', 'https:', 'mailto:']

/** The route of a link to our own help pages or settings; null for any other link. */
export function appRouteHref(target: string): string | null {
  if (HELP_PAGE.test(target) || SETTINGS_SECTION.test(target)) return `#${target}`
  const slug = target.match(KNOWLEDGE_BASE_ARTICLE)?.[1]
  return slug ? `#/help?article=${encodeOnce(slug)}` : null
}

/** Where a link leads outside the application. Null for what must not be opened: other schemes can start programs. */
export function markdownLinkHref(target: string): string | null {
  // On its own, a page would take its own plain http for a link that names no scheme.
  if (target.startsWith('//')) return markdownLinkHref(`https:${target}`)
  const address = target.startsWith('/') ? launchValues.cloud.webUrl + target : target
  return URL.canParse(address) && SAFE_PROTOCOLS.includes(new URL(address).protocol) ? address : null
}

function encodeOnce(slug: string): string {
  try {
    return encodeURIComponent(decodeURIComponent(slug))
  } catch {
    return new URLSearchParams({ slug }).toString().slice('slug='.length)
  }
}
