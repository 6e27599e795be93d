import type { LocalScreenshot } from '@bridge/namespaces/offline/queue'
import { launchValues } from '@renderer/lib/desktop'
import { localStore } from '@renderer/lib/local-store'
import type { CloudScreenshot } from '@shared/cloud/transcripts'
import { inlineImageMoments } from '@shared/notes/moments'
import { hasStoredPictures } from '@shared/notes/pictures'
import type { Seconds } from '@shared/time/durations'

/** A picture of the recording, wherever it comes from. */
export interface ReaderScreenshot {
  id: string
  timestamp: Seconds
  width: number
  height: number
  /** Where it is stored, or a whole address. */
  url: string
  /** Needs no token. Empty when there is none. */
  signedUrl: string
  capturedAt: string
  /** Pasted into the notes: its `timestamp` says nothing. */
  isUndated?: boolean
}

const API_URL_KEY = 'quorvel_api_url'
const NOTE_PICTURE = /^(?:data:image\/(?:png|jpeg|gif|webp)[;,]|\/media\/)/i

export function cloudReaderScreenshots(screenshots: readonly CloudScreenshot[]): ReaderScreenshot[] {
  return inOrder(
    screenshots.map(({ presignedUrl, ...screenshot }) => ({ ...screenshot, signedUrl: presignedUrl ?? '' })),
  )
}

export function localReaderScreenshots(screenshots: readonly LocalScreenshot[]): ReaderScreenshot[] {
  return inOrder(screenshots.map((screenshot) => ({ ...screenshot, signedUrl: screenshot.url, capturedAt: '' })))
}

export function withNoteImages(screenshots: readonly ReaderScreenshot[], notes: string | null): ReaderScreenshot[] {
  return inOrder([...screenshots, ...noteImageShots(notes)])
}

/** The pictures that stand in the notes themselves. */
function noteImageShots(notes: string | null): ReaderScreenshot[] {
  if (!notes?.includes('data:image') && !hasStoredPictures(notes ?? '')) return []
  return inlineImageMoments(notes ?? '')
    .filter(({ src }) => NOTE_PICTURE.test(src))
    .map(({ src, atSec }, index) => ({
      id: `note-image-${index}`,
      timestamp: atSec ?? 0,
      width: 0,
      height: 0,
      url: src,
      signedUrl: src,
      capturedAt: '',
      isUndated: atSec === null,
    }))
}

export function getScreenshotSrc({ signedUrl, url }: Pick<ReaderScreenshot, 'signedUrl' | 'url'>): string {
  if (signedUrl) return signedUrl
  if (/^https?:\/\//i.test(url)) return url
  const origin = localStore.read(API_URL_KEY) || launchValues.cloud.apiUrl
  const path = url.replace(/^\//, '')
  return path.startsWith('r2/') ? `${origin}/${path}` : `${origin}/r2/${path}`
}

/** Other programs take a pasted picture only as PNG. */
export async function imageBlobAsPng(address: string, fetchImage: typeof fetch = fetch): Promise<Blob> {
  const reply = await fetchImage(address)
  if (!reply.ok) throw new Error(`Screenshot fetch failed: ${reply.status}`)
  const image = await reply.blob()
  if (image.type === 'image/png') return image
  const bitmap = await createImageBitmap(image)
  try {
    const canvas = document.createElement('canvas')
    canvas.width = bitmap.width
    canvas.height = bitmap.height
    const context = canvas.getContext('2d')
    if (!context) throw new Error('No 2d canvas')
    context.drawImage(bitmap, 0, 0)
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
    if (!png) throw new Error('PNG encode failed')
    return png
  } finally {
    bitmap.close()
  }
}

/** By time. Screenshots of the same moment stay as they came. */
function inOrder(screenshots: ReaderScreenshot[]): ReaderScreenshot[] {
  return screenshots.toSorted((a, b) => a.timestamp - b.timestamp)
}
