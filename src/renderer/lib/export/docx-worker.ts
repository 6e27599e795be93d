import { buildLocalDocx } from '@shared/export/docx'

/** A worker: to write a long meeting would stop the page for a second. */
addEventListener('message', ({ data: [content, options] }: MessageEvent<Parameters<typeof buildLocalDocx>>) => {
  // `reportError` reaches the `onerror` of the page.
  buildLocalDocx(content, options).then((file) => postMessage(file), reportError)
})
