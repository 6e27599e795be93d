/*
 * Turns the upload queue into rows and gathers failures. Failed attempts that a newer one has
 * replaced are dropped first, then each upload gets a row by its status. Grouping is a separate
 * step over finished rows, and it works through the retry actions those rows already carry.
 * Uploads of kind 'file' differ from the rest in that both click and retry open the upload panel.
 */
import { getT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { describeUploadError } from '@renderer/lib/upload/errors'
import { recordingNameOf, type UploadQueueItem } from '@renderer/lib/upload/queue-item'
import { CANCELLED_BY_USER } from '@renderer/lib/upload/store'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { activityWords } from '../words'

const FAILED_UPLOADS_GROUP_ID = 'failed-uploads'

export function uploadRows({ uploads, sync, actions }: ActivityInput): ActivityItem[] {
  // This needs the whole queue, since an upload is stale only in comparison with the others.
  const staleIds = staleFailedUploadIds(uploads)
  return uploads.filter(({ id }) => !staleIds.has(id)).map((upload) => uploadRow(upload, sync.online, actions))
}

function uploadRow(
  upload: ActivityInput['uploads'][number],
  isOnline: boolean,
  actions: ActivityInput['actions'],
): ActivityItem {
  const id = `upload:${upload.id}`
  const isFile = upload.kind === 'file'
  const open = () => (isFile ? actions.openSourcePanel('upload') : actions.navigate(PLACES.all.href))
  const row = {
    id,
    kind: 'upload',
    title: recordingNameOf(upload),
    updatedAt: upload.updatedAt,
    onClick: open,
  } as const
  const stage = upload.phaseLabel
  const cancel = action('cancel', () => actions.cancelUpload(upload.id))
  // A file is sent by the page that holds it: in the queue it would wait for ever.
  const retry = action('retry', isFile ? open : () => actions.retryUpload(upload.id))
  const dismiss = action('dismiss', () => actions.dismissItem(id))

  switch (upload.status) {
    case 'pending':
      // After a failure it waits for its next attempt.
      return {
        ...row,
        status: 'waiting',
        stage,
        warning: upload.error ? describeFailure(upload) : undefined,
        actions: [cancel],
      }
    case 'uploading':
      // Taking the sound out of a film needs no connection.
      if (!isOnline && !upload.progress && upload.phase !== 'extracting') {
        const stage = getT(activityWords).t('activityWaitingForConnection')
        return { ...row, status: 'waiting', stage, actions: [cancel] }
      }
      return { ...row, status: 'active', stage, progress: upload.progress, actions: [cancel] }
    case 'completed':
      return { ...row, status: 'success', stage, actions: [dismiss] }
    case 'failed':
      return { ...row, status: 'failed', subtitle: describeFailure(upload), actions: [retry, dismiss] }
  }
}

function describeFailure({ error, phase }: UploadQueueItem): string {
  return error === CANCELLED_BY_USER
    ? getT(activityWords).t('activityUploadCancelled')
    : describeUploadError(error, phase).message
}

/** The failed uploads whose recording a later attempt has taken over. */
function staleFailedUploadIds(uploads: readonly UploadQueueItem[]): Set<string> {
  // A newer attempt counts unless it failed too. With failures at 100 and 200 and a pending
  // attempt at 300, both failures go; without the third, both stay.
  const isSuperseded = ({ sessionId, createdAt }: UploadQueueItem) =>
    uploads.some((other) => other.status !== 'failed' && other.sessionId === sessionId && other.createdAt > createdAt)
  // The sessionId test matters: two uploads without one would compare as equal, and unrelated
  // recordings would replace each other.
  const stale = uploads.filter((upload) => upload.status === 'failed' && upload.sessionId && isSuperseded(upload))
  return new Set(stale.map(({ id }) => id))
}

/** Several failed uploads are shown as one row. It can retry them all, but never drops several recordings at once. */
export function groupFailedUploads(items: ActivityItem[]): ActivityItem[] {
  // Rows with children are groups already, so a second pass over the result changes nothing.
  const failed = items.filter(({ kind, status, children }) => kind === 'upload' && status === 'failed' && !children)
  if (failed.length < 2) return items

  const { t } = getT(activityWords)
  // The sort makes a copy, newest first for display. The failed list keeps its own order, which
  // the retries and the place of the group depend on.
  const children = failed.toSorted((a, b) => b.updatedAt - a.updatedAt)
  // The oldest goes first, however the rows are sorted.
  const retries = failed.flatMap(({ actions = [] }) => actions.filter(({ kind }) => kind === 'retry'))
  const retryAll = () => {
    for (const { run } of retries) run()
  }
  const group: ActivityItem = {
    id: FAILED_UPLOADS_GROUP_ID,
    kind: 'upload',
    status: 'failed',
    title: t('activityUploadsNeedAttention', { count: children.length }),
    subtitle: t('activityUploadsSafe'),
    updatedAt: Math.max(...children.map(({ updatedAt }) => updatedAt)),
    children,
    actions: retries.length > 0 ? [action('retry', retryAll, 'activityRetryAll')] : [],
  }
  // The group takes the place of the first failed row and the others vanish: A, F1, B, F2 becomes
  // A, group, B. Rows are matched by identity, so they must be the same objects as in the filtered
  // list.
  return items.flatMap((item) => (item === failed[0] ? group : failed.includes(item) ? [] : item))
}
