import { cn } from '@renderer/components/ui/cn'
import { commonWords, getT } from '@renderer/lib/i18n'
import { type MarkdownElement, type MarkdownNode, parseMarkdown } from '@renderer/lib/markdown/tree'
import { createElement, memo, type ReactNode } from 'react'

type DrawText = (piece: string) => ReactNode

interface MarkdownTextProps {
  text: string
  /** Draws each piece of text that is not inside a link. */
  drawText?: DrawText
  className?: string
}

/** Shows what a model or the cloud service wrote. No text can bring HTML, pictures or unsafe links with it. */
export const MarkdownText = memo(function MarkdownText({ text, drawText, className }: MarkdownTextProps) {
  const blocks = parseMarkdown(text).map((node) => draw(node, drawText, 'auto'))
  return createElement('div', { className: cn('markdown-text', className) }, ...blocks)
})

/** Each outermost block runs the way its own words do. */
function draw(node: MarkdownNode, drawText: DrawText | undefined, dir?: 'auto'): ReactNode {
  if (typeof node === 'string') return drawText ? drawText(node) : node
  const children = node.children.map((child) => draw(child, node.tag === 'a' ? undefined : drawText))
  return createElement(node.tag, { dir, ...attributesOf(node) }, ...children)
}

function attributesOf({ tag, href, route, start, language, checked, align }: MarkdownElement): object {
  if (tag === 'a') return route ? { href: route } : { href, title: href, target: '_blank', rel: 'noopener noreferrer' }
  if (tag === 'input') return { type: 'checkbox', checked, disabled: true, 'aria-label': getT(commonWords).t('done') }
  return { start, className: language ? `language-${language}` : undefined, style: align && { textAlign: align } }
}
