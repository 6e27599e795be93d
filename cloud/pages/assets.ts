import { notFound } from '@cloud/http/refusal'
import { openRouter } from '@cloud/http/router'
import fontFaces from '../../resources/fonts.css?raw'
import { BARS } from './markup'
import styles from './page.css?raw'
import script from './page.js?raw'

const fonts = import.meta.glob<string>('../../resources/fonts/*.woff2', {
  query: '?inline',
  import: 'default',
})

export const assetRoutes = openRouter()
  .get('/assets/page.css', (c) => c.body(fontFaces + styles, 200, { 'Content-Type': 'text/css; charset=utf-8' }))
  .get('/assets/page.js', (c) => c.body(script, 200, { 'Content-Type': 'text/javascript; charset=utf-8' }))
  .get('/assets/icon.svg', (c) => c.body(String(BARS), 200, { 'Content-Type': 'image/svg+xml' }))
  .get('/assets/fonts/:file', async (c) => {
    const dataUrl = await fonts[`../../resources/fonts/${c.req.param('file')}`]?.()
    if (!dataUrl) throw notFound('Font')
    return c.body(Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64'), 200, {
      'Content-Type': 'font/woff2',
      'Cache-Control': 'max-age=86400',
    })
  })
