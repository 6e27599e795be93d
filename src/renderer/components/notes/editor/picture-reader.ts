/** A worker: to write 20 MB as text would stop the page. */
addEventListener('message', ({ data: file }: MessageEvent<Blob>) => {
  const reader = new FileReader()
  reader.onload = () => postMessage(reader.result)
  reader.onerror = () => postMessage(null)
  reader.readAsDataURL(file)
})
