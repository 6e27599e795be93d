/*
 * Draws the card on which NVIDIA files are downloaded, watched, retried or removed, all from one
 * status object that the main process supplies. That object sits in the query cache: the first
 * request, pushed changes and the replies to button presses all write to the same entry, and the
 * card redraws from it. A function at the end reduces the status to one view kind, and the markup
 * branches on that kind. The text of a failed install hangs on the install phase instead, so it
 * can stand beside an installed, available or unavailable view.
 */
import { Button } from '@renderer/components/ui/Button'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { inOwnLanguage } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { formatBytes } from '@renderer/lib/progress/sizes'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { NvidiaAccelerationStatus } from '@shared/models/gpu'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { SettingsCard } from '../../SettingsCard'
import { graphicsWords } from './graphics-words'
import { GRAPHICS_KEY } from './setup-action'

/**
 * The query and `show` must use the same key, or pushed changes would land in an entry that the
 * card does not read.
 */
const STATUS_KEY = ['nvidia-acceleration']
const { nvidiaAcceleration } = desktop.offline.gpu

/** Draws nothing where the download is not offered at all, as on Linux and macOS. */
export function NvidiaAccelerationCard() {
  const { t } = useT(graphicsWords)
  const common = useT(commonWords)
  const cache = useQueryClient()
  // Without a retry, a failed first request leaves `status` undefined, and the card stays undrawn
  // until a push or a later fetch fills the entry.
  const { data: status } = useQuery({ queryKey: STATUS_KEY, queryFn: () => nvidiaAcceleration.status(), retry: false })
  // Null writes nothing, so the last known status stays on the card when an action fails.
  const show = (next: NvidiaAccelerationStatus | null) => next && cache.setQueryData(STATUS_KEY, next)
  // An install keeps its own promise open until it is over, so the progress in between has to come
  // from these pushes.
  useSubscription(nvidiaAcceleration.onChanged, (next) => {
    show(next)
    // It decides whether CUDA can be chosen.
    if (ENDED.includes(next.install.phase)) void cache.invalidateQueries({ queryKey: [GRAPHICS_KEY] })
  })
  // One busy flag covers each button that goes through `run`, so a removal can't be started while
  // a retry is still waiting for its reply.
  const [run, isBusy] = useBusyAction(async (action: () => Promise<NvidiaAccelerationStatus>) => {
    show(await action().catch(logFailure('[NvidiaAcceleration]')))
  })
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on every render.
  if (!status?.platformSupported) return null

  const view = viewNvidiaAcceleration(status)
  // Phase, byte counts and error are read from here because the `installing` view carries no
  // fields of its own.
  const { install } = status
  return (
    <SettingsCard title={t('nvidiaTitle')} note={t('nvidiaNote')}>
      <div data-nvidia={view.kind} className="flex flex-wrap items-center gap-x-6 gap-y-3">
        <div className="min-w-0 flex-1 basis-64 text-pretty">
          {view.kind === 'unavailable' &&
            t('nvidiaUnavailable', {
              reason: view.reason,
              driver: view.driverVersion ?? '',
              minimum: view.minDriverVersion,
            })}
          {view.kind === 'available' &&
            t('nvidiaOffer', {
              download: formatBytes(view.downloadBytes),
              extracted: formatBytes(view.extractedBytes),
            })}
          {view.kind === 'installing' && (
            <>
              <p className="mb-2 tabular-nums">
                {t('nvidiaPhase', {
                  phase: install.phase,
                  done: formatBytes(install.doneBytes),
                  total: formatBytes(install.totalBytes),
                })}
              </p>
              <ProgressBar
                label={t('nvidiaTitle')}
                value={install.totalBytes > 0 ? (100 * install.doneBytes) / install.totalBytes : null}
              />
            </>
          )}
          {view.kind === 'installed' && (
            <>
              <p>{t('nvidiaUsage', { usage: view.usage })}</p>
              {view.usage === 'failed' && <p className="wrap-anywhere text-small text-warn">{view.failure?.message}</p>}
              <p className="text-small text-tx3">{t('nvidiaSize', { size: formatBytes(view.sizeBytes) })}</p>
            </>
          )}
          {install.phase === 'failed' && (
            <p role="alert" className="wrap-anywhere mt-1 text-bad text-small">
              {install.error && inOwnLanguage(install.error)}
            </p>
          )}
        </div>
        {view.kind === 'available' && (
          <Button loading={isBusy} onClick={() => run(nvidiaAcceleration.install)}>
            {t('nvidiaDownload')}
          </Button>
        )}
        {view.kind === 'unavailable' && (
          <Button size="sm" loading={isBusy} onClick={() => run(() => nvidiaAcceleration.status({ refresh: true }))}>
            {t('gpuRefresh')}
          </Button>
        )}
        {view.kind === 'installing' && (
          // Not through `run`, which is still busy with the install.
          <Button size="sm" onClick={() => nvidiaAcceleration.cancel().catch(logFailure('[NvidiaAcceleration]'))}>
            {common.t('cancel')}
          </Button>
        )}
        {view.kind === 'installed' && (
          <div className="flex gap-2">
            {view.usage === 'failed' && (
              <Button size="sm" loading={isBusy} onClick={() => run(nvidiaAcceleration.retry)}>
                {common.t('tryAgain')}
              </Button>
            )}
            <Button size="sm" variant="danger" disabled={isBusy} onClick={() => run(nvidiaAcceleration.remove)}>
              {t('nvidiaRemove')}
            </Button>
          </div>
        )}
      </div>
    </SettingsCard>
  )
}

/**
 * Checking `kind` gives the markup the fields of that view. The offer's own `installed` kind is
 * taken out, since the details of an installed copy come from `installed`.
 */
type NvidiaView =
  | ({ kind: 'installed' } & NonNullable<NvidiaAccelerationStatus['installed']>)
  | { kind: 'installing' }
  | Exclude<NvidiaAccelerationStatus['offer'], { kind: 'installed' }>

/**
 * Phases in which no install is running. A phase that is not listed counts as running: it shows
 * the progress bar with Cancel and does not refresh the graphics queries.
 */
const ENDED = ['idle', 'installed', 'failed', 'cancelled']

function viewNvidiaAcceleration({ install, installed, offer }: NvidiaAccelerationStatus): NvidiaView {
  // A running phase goes first, whatever `installed` and `offer` hold. With 1 of 4 bytes done the
  // bar gets 25; while the total is 0 it gets null instead of a division by zero.
  if (!ENDED.includes(install.phase)) return { kind: 'installing' }
  // Goes by the details and not by the phase, so a copy that is still there shows as installed
  // even after a phase of `failed` or `cancelled`.
  if (installed) return { kind: 'installed', ...installed }
  if (offer.kind !== 'installed') return offer
  // Reached when the offer says `installed` but no details came with it. The card then words it as
  // a download that could not be reached and shows the button to look again.
  return { kind: 'unavailable', reason: 'manifest_unreachable', driverVersion: null, minDriverVersion: '' }
}
