import { readFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { extname, join } from 'node:path'

/** The rest of the application folder holds the main process, which is no business of the pages. */
const PUBLIC_FOLDERS = ['pages', 'resources']

/** The bundler puts a hash of the content into these names, so the browser may keep them and their compiled code. */
const HASHED_ASSET = /\/assets\/[^/]+-[\w-]{8,}\.\w+$/

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.wav': 'audio/wav',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

export async function sendStaticFile(applicationFolder: string, pathname: string, response: ServerResponse) {
  const segments = publicSegments(pathname)
  const body = segments && (await readFile(join(applicationFolder, ...segments)).catch(() => null))
  if (!body) return void response.writeHead(404).end()
  response.writeHead(200, {
    'content-type': CONTENT_TYPES[extname(pathname)] ?? 'application/octet-stream',
    'content-length': body.length,
    'cache-control': HASHED_ASSET.test(pathname) ? 'max-age=31536000, immutable' : 'no-cache',
  })
  response.end(body)
}

function publicSegments(pathname: string): string[] | null {
  try {
    const segments = pathname.split('/').slice(1).map(decodeURIComponent)
    const isPlain = segments.every((segment) => /^[^./\\:\0][^/\\:\0]*$/.test(segment))
    return isPlain && PUBLIC_FOLDERS.includes(segments[0] ?? '') ? segments : null
  } catch {
    return null
  }
}
