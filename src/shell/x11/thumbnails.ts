import { setTimeout as sleep } from 'node:timers/promises'
import type { Point, Size } from '@shared/geometry'
import type { Bitmap } from '../api'
import type { CaptureTarget } from '../capture/sources'
import type { X11Connection } from './connection'

/** For programs to paint the parts of their windows that others covered. */
const REPAINT_MS = 120
const INCLUDE_INFERIORS = 1
const REDIRECT_AUTOMATICALLY = 0
const Z_PIXMAP = 2
const ALL_PLANES = 0xffff_ffff
const DEPTH = 24

interface Composite {
  RedirectSubwindows(window: number, update: number): void
  UnredirectSubwindows(window: number, update?: number): void
}

interface Render {
  rgb24: number
  PictOp: { Src: number }
  findVisualFormat(visual: number): number | undefined
  CreatePicture(id: number, drawable: number, format: number, values: object): void
  SetPictureTransform(id: number, matrix: number[]): void
  SetPictureFilter(id: number, filter: string): void
  Composite(...request: number[]): void
  FreePicture(id: number): void
}

/** The server scales, so that no large picture crosses the connection. */
export async function takeThumbnails(
  x11: X11Connection,
  targets: CaptureTarget[],
  largest: Size,
): Promise<(Bitmap | null)[]> {
  const [render, composite] = await Promise.all([
    x11.extension<Render>('render'),
    x11.extension<Composite>('composite').catch(() => null),
  ])
  // The server then also keeps what other windows cover.
  composite?.RedirectSubwindows(x11.root, REDIRECT_AUTOMATICALLY)
  try {
    await sleep(REPAINT_MS)
    return await Promise.all(targets.map((target) => takeThumbnail(x11, render, target, largest).catch(() => null)))
  } finally {
    composite?.UnredirectSubwindows(x11.root, REDIRECT_AUTOMATICALLY)
  }
}

async function takeThumbnail(
  x11: X11Connection,
  render: Render,
  target: CaptureTarget,
  largest: Size,
): Promise<Bitmap> {
  const window = 'window' in target ? target.window : x11.root
  const [{ visual }, geometry] = await Promise.all([
    x11.request<{ visual: number }>('GetWindowAttributes', window),
    x11.request<Size>('GetGeometry', window),
  ])
  const area = 'area' in target ? target.area : { x: 0, y: 0, width: geometry.width, height: geometry.height }
  const scale = Math.min(1, largest.width / area.width, largest.height / area.height)
  const wanted = {
    width: Math.max(1, Math.round(area.width * scale)),
    height: Math.max(1, Math.round(area.height * scale)),
  }

  const pictures: number[] = []
  const pixmaps: number[] = []
  let source = x11.newId()
  render.CreatePicture(source, window, render.findVisualFormat(visual) ?? render.rgb24, {
    subwindowMode: INCLUDE_INFERIORS,
  })
  pictures.push(source)
  let from: Point & Size = area
  // In steps of a half at most, so that every pixel counts.
  while (from.width !== wanted.width || from.height !== wanted.height || pixmaps.length === 0) {
    const to = {
      width: Math.max(wanted.width, Math.ceil(from.width / 2)),
      height: Math.max(wanted.height, Math.ceil(from.height / 2)),
    }
    const [pixmap, picture] = [x11.newId(), x11.newId()]
    x11.send('CreatePixmap', pixmap, x11.root, DEPTH, to.width, to.height)
    render.CreatePicture(picture, pixmap, render.rgb24, {})
    const [across, down] = [from.width / to.width, from.height / to.height]
    render.SetPictureTransform(source, [across, 0, from.x, 0, down, from.y, 0, 0, 1])
    render.SetPictureFilter(source, 'bilinear')
    render.Composite(render.PictOp.Src, source, 0, picture, 0, 0, 0, 0, 0, 0, to.width, to.height)
    pixmaps.push(pixmap)
    pictures.push(picture)
    source = picture
    from = { x: 0, y: 0, ...to }
  }
  const image = x11.request<{ data: Buffer }>(
    'GetImage',
    ...[Z_PIXMAP, pixmaps.at(-1), 0, 0, wanted.width, wanted.height, ALL_PLANES],
  )
  for (const id of pictures) render.FreePicture(id)
  for (const id of pixmaps) x11.send('FreePixmap', id)
  return { ...wanted, scale: 1, pixels: (await image).data }
}
