import { directionOf } from '@shared/messages/locale'
import type { Context, MiddlewareHandler } from 'hono'
import { html } from 'hono/html'
import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { BARS, type Ending, ending, type Markup } from './markup'
import { getWords } from './words'

/** Browsers hold the redirect that answers a form to `form-action` too, so it names the application's callbacks. */
const CONTENT_POLICY = [
  "default-src 'none'",
  "style-src 'self'",
  "script-src 'self'",
  "font-src 'self'",
  "img-src 'self'",
  "media-src 'self' blob:",
  "form-action 'self' http://127.0.0.1:* http://localhost:* quorvel:",
  "frame-ancestors 'none'",
  "base-uri 'none'",
].join('; ')

/** No foreign page may frame, embed or keep hold of one of ours, and no link's token travels on as a referrer. */
export const pageHeaders: MiddlewareHandler = (c, next) => {
  c.header('Content-Security-Policy', CONTENT_POLICY)
  c.header('Cross-Origin-Opener-Policy', 'same-origin')
  c.header('Cross-Origin-Resource-Policy', 'same-origin')
  c.header('Referrer-Policy', 'same-origin')
  c.header('X-Content-Type-Options', 'nosniff')
  return next()
}

export function renderPage(
  c: Context,
  title: string,
  content: Markup,
  status: ContentfulStatusCode = 200,
  language = getWords(c).language,
) {
  return c.html(
    html`<!doctype html>
    <html lang="${language}" dir="${directionOf(language)}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=device-width, initial-scale=1" />
        <title>${title} · Quorvel</title>
        <link rel="icon" href="/assets/icon.svg" />
        <link rel="stylesheet" href="/assets/page.css" />
        <script type="module" src="/assets/page.js"></script>
      </head>
      <body>
        <header class="brand">${BARS}Quorvel</header>
        <main>${content}</main>
      </body>
    </html>`,
    status,
  )
}

export function renderEnding(c: Context, content: Ending, status?: ContentfulStatusCode, language?: string) {
  return renderPage(c, content.title, ending(content), status, language)
}

export function renderMissingPage(c: Context) {
  const { t } = getWords(c)
  return renderEnding(c, { title: t('missingTitle'), text: t('missingText'), isQuiet: true }, 404)
}
