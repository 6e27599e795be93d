import { openRouter } from '@cloud/http/router'
import fontDataUrl from '../../resources/fonts/onest-latin-wght-normal.woff2?inline'
import { BARS } from './markup'
import styles from './page.css?raw'
import script from './page.js?raw'

export const assetRoutes = openRouter()
  .get('/assets/page.css', (c) => c.body(styles, 200, { 'Content-Type': 'text/css; charset=utf-8' }))
  .get('/assets/page.js', (c) => c.body(script, 200, { 'Content-Type': 'text/javascript; charset=utf-8' }))
  .get('/assets/icon.svg', (c) => c.body(String(BARS), 200, { 'Content-Type': 'image/svg+xml' }))
  .get('/assets/onest.woff2', (c) =>
    c.body(Buffer.from(fontDataUrl.slice(fontDataUrl.indexOf(',') + 1), 'base64'), 200, {
      'Content-Type': 'font/woff2',
      'Cache-Control': 'max-age=86400',
    }),
  )
