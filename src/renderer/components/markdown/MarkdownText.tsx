import { cn } from '@renderer/components/ui/cn'
import { commonWords, getT } from '@renderer/lib/i18n'
import { type MarkdownElement, type MarkdownNode, parseMarkdown } from '@renderer/lib/markdown/tree'
import { createElement, memo, type ReactNode } from 'react'

interface MarkdownTextProps {
  text: string
  className?: string
}

/** Shows what a model or the cloud service wrote. No text can bring HTML, pictures or unsafe links with it. */
export const MarkdownText = memo(function MarkdownText({ text, className }: MarkdownTextProps) {
  return createElement('div', { className: cn('markdown-text', className) }, ...parseMarkdown(text).map(drawBlock))
})

/** Each outermost block runs the way its own words do. */
function drawBlock(node: MarkdownNode): ReactNode {
  if (typeof node === 'string') return node
  return createElement(node.tag, { dir: 'auto', ...attributesOf(node) }, ...node.children.map(draw))
}

function draw(node: MarkdownNode): ReactNode {
  if (typeof node === 'string') return node
  return createElement(node.tag, attributesOf(node), ...node.children.map(draw))
}

function attributesOf({ tag, href, route, start, language, checked, align }: MarkdownElement): object {
  if (tag === 'a') return route ? { href: route } : { href, title: href, target: '_blank', rel: 'noopener noreferrer' }
  if (tag === 'input') return { type: 'checkbox', checked, disabled: true, 'aria-label': getT(commonWords).t('done') }
  return { start, className: language ? `language-${language}` : undefined, style: align && { textAlign: align } }
}
