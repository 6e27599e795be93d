import { type MarkdownNode, readMarkdown } from '@shared/markdown/tree'
import { appRouteHref, markdownLinkHref } from './links'

export type { MarkdownElement, MarkdownNode } from '@shared/markdown/tree'

/** For texts that a page shows or copies. Never throws. */
export function parseMarkdown(text: string): MarkdownNode[] {
  return readMarkdown(text, { linkTo, decodeEntities })
}

function linkTo(target: string) {
  const href = markdownLinkHref(target)
  return href ? { href, route: appRouteHref(target) ?? undefined } : null
}

const entityReader = document.createElement('textarea')

function decodeEntities(text: string): string {
  return text.replace(/&#?\w+;/g, (entity) => {
    entityReader.innerHTML = entity
    return entityReader.value
  })
}
