import { addBreadcrumb } from '@main/diagnostics/breadcrumbs'
import type { Breadcrumb } from '@shared/breadcrumb'

export function addLlmBreadcrumb(message: string, level: Breadcrumb['level'], data: Breadcrumb['data']): void {
  addBreadcrumb({ category: 'offline_llm', message, level, data })
}
