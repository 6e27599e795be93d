import { addBreadcrumb } from '@renderer/lib/errors/reporting'

export const LOG_TAG = '[MeetingSaveService]'

export function saveBreadcrumb(message: string, data: Record<string, unknown>): void {
  addBreadcrumb({ category: 'meeting-save', level: 'info', message, data })
}

/** Enough of an error for a report. */
export function shortened(error: string | null): string | undefined {
  return error?.slice(0, 200)
}
