/** Saves a file where the browser puts its downloads. */
export function triggerDownload(data: Blob, fileName: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(data)
  link.download = fileName
  document.body.append(link)
  link.click()
  URL.revokeObjectURL(link.href)
  link.remove()
}
