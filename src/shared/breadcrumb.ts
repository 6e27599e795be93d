/** One of the last things that happened, for an error report to carry. Never transcript or note text. */
export interface Breadcrumb {
  category: string
  message: string
  level?: 'info' | 'warning' | 'error'
  data?: Record<string, unknown>
}

export const MAX_BREADCRUMBS = 100
