import type { MeetingTemplate } from '@shared/cloud/templates'

const CATEGORY_ORDER = ['team', 'people', 'planning', 'sales', 'general']

interface TemplateGroup {
  category: string
  templates: MeetingTemplate[]
}

/** A category that we do not know stands after the others. */
export function groupByCategory(templates: MeetingTemplate[]): TemplateGroup[] {
  const used = new Set(templates.map(({ category }) => category))
  const known = CATEGORY_ORDER.filter((category) => used.has(category))
  return [...new Set([...known, ...used])].map((category) => ({
    category,
    templates: templates.filter((template) => template.category === category),
  }))
}
