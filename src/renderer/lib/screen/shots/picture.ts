import { desktop } from '@renderer/lib/desktop'
import { type ScreenshotItem, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { mediaAddress } from '@shared/recordings/media-address'
import { makeThumbnail } from './thumbnail'

export interface PictureData {
  dataUrl: string
  width: number
  height: number
}

/** Where the whole picture is shown from. */
export function screenshotSrc({ id, dataUrl, revision }: ScreenshotItem): string {
  return dataUrl ?? mediaAddress({ kind: 'screenshot', screenshotId: id }, revision)
}

/** The fields of a screenshot whose picture was replaced. One that was shown from its file still is. */
export async function imageFields(
  item: Pick<ScreenshotItem, 'dataUrl' | 'revision'>,
  { dataUrl, width, height }: PictureData,
  isCropped: boolean,
): Promise<Partial<ScreenshotItem>> {
  const thumbUrl = await makeThumbnail(dataUrl).catch(() => undefined)
  const revision = (item.revision ?? 0) + 1
  return { thumbUrl, width, height, isCropped, revision, ...(item.dataUrl && { dataUrl }) }
}

/** What `undoCrop` needs. */
export interface CropUndo extends PictureData {
  id: string
  /** The picture was itself a crop. */
  wasCropped: boolean
}

/** Replaces the picture by a part of it. The main process keeps the whole one at the first crop. */
export async function cropScreenshot(sessionId: string, item: ScreenshotItem, crop: PictureData): Promise<CropUndo> {
  const { id, width, height, isCropped: wasCropped = Boolean(item.originalFilePath) } = item
  const dataUrl = item.dataUrl ?? (await desktop.recorder.readScreenshotForUpload(sessionId, id)).dataUrl
  await desktop.recorder.updateScreenshotCrop(sessionId, id, crop.dataUrl, crop.width, crop.height)
  useScreenRecordingStore.getState().updateScreenshot(id, await imageFields(item, crop, true))
  return { id, dataUrl, width, height, wasCropped }
}

export async function undoCrop(sessionId: string, { id, wasCropped, ...before }: CropUndo): Promise<void> {
  const { screenshots, updateScreenshot } = useScreenRecordingStore.getState()
  const item = screenshots.find((each) => each.id === id)
  if (!item) return
  const whole = wasCropped ? null : await desktop.recorder.resetScreenshotCrop(sessionId, id)
  if (whole?.success) {
    updateScreenshot(id, await imageFields(item, whole, false))
  } else {
    await desktop.recorder.updateScreenshotCrop(sessionId, id, before.dataUrl, before.width, before.height)
    updateScreenshot(id, await imageFields(item, before, wasCropped))
  }
}

export async function deleteScreenshot(sessionId: string, id: string): Promise<void> {
  await desktop.recorder.deleteScreenshot(sessionId, id)
  useScreenRecordingStore.getState().removeScreenshot(id)
}
