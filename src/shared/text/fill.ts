import { escapePattern } from './escape-pattern'

/**
 * Replaces each placeholder, such as `{transcript}`, in one pass over the template. So `$&` and placeholders inside a
 * value stay as they are.
 */
export function fillTemplate(template: string, valueByPlaceholder: Record<string, string>): string {
  const placeholders = Object.keys(valueByPlaceholder).sort((a, b) => b.length - a.length)
  if (placeholders.length === 0) return template
  const pattern = placeholders.map(escapePattern).join('|')
  return template.replace(new RegExp(pattern, 'g'), (placeholder) => valueByPlaceholder[placeholder] ?? placeholder)
}
