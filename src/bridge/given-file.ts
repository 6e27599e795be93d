import type { PageContext } from './operations'

/** A file of the main process which the browser has opened for this page, and so streams from the disk. */
export function withGivenFile<Opened extends { fileName?: string }>(
  page: PageContext,
  { fileName, ...opened }: Opened,
): Omit<Opened, 'fileName'> & { file?: Blob } {
  const file = fileName && page.takeFile(fileName)
  return { ...opened, ...(file && { file: file as Blob }) }
}
