/*
 * Shows the state of local mode as a pill in the sidebar, or nothing when local mode is not to be
 * shown. While jobs exist the pill gives their number and opens a list of them; otherwise it tells
 * how ready local mode is and leads to its settings. The job snapshot is read once and handed
 * down, so the count and the list agree.
 */
import type { LocalWorkJob } from '@bridge/namespaces/offline/local-work'
import { focusPanel, Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import { useHardwareProfile } from '@renderer/lib/local-mode/hardware'
import { useOfflineReadiness } from '@renderer/lib/local-mode/readiness'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { type LocalWork, useLocalWork } from '@renderer/lib/local-mode/use-local-work'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { SidebarPill } from '../SidebarPill'
import { statusWords } from '../words'
import { LocalWorkList } from './LocalWorkList'
import { localModeLine } from './local-mode-line'
import { isOnRecordingPage, localWorkRecordingHref } from './local-work-recording'

export function LocalModeStatus() {
  return useShowLocalMode().showLocalMode ? <ShownStatus /> : null
}

function ShownStatus() {
  const work = useLocalWork()
  // The two are separate components, so when the last job goes, the popover's open state goes too
  // and later work starts with it closed.
  return work.snapshot.jobs.length > 0 ? <Working work={work} /> : <Readiness />
}

function Readiness() {
  const { t } = useT(statusWords)
  const goTo = useGoTo()
  const readiness = useOfflineReadiness()
  // The hardware only matters for the detail of the ready line, so it is not asked for earlier.
  // Until the profile arrives, `hasAccelerator` is null.
  const { profile } = useHardwareProfile({ enabled: readiness.overall === 'ready' })
  // Nothing is shown until readiness is known, so no state appears that is then corrected.
  if (!readiness.loaded) return null

  const line = localModeLine({ ...readiness, hasAccelerator: profile?.hasAccelerator ?? null })
  // Passing `onClick` is what makes `SidebarPill` render a button.
  const pill = { 'data-local-mode-status': line.kind, onClick: () => goTo('/settings?section=offline') }

  switch (line.kind) {
    case 'ready': {
      const detail = line.accelerator && t(line.accelerator === 'gpu' ? 'localModeGpu' : 'localModeCpu')
      return <SidebarPill {...pill} tone="ok" text={t('localModeReady')} detail={detail} />
    }
    case 'downloading': {
      // Compared with null because 0 is a valid percentage and must be shown at the start of a
      // download.
      const detail = line.percent !== null && t('statusPercent', { percent: line.percent })
      return <SidebarPill {...pill} tone="busy" text={t('localModeDownloading')} detail={detail} />
    }
    case 'setup':
      return <SidebarPill {...pill} tone="quiet" text={t('localModeSetUp')} />
  }
}

function Working({ work }: { work: LocalWork }) {
  const { t, number } = useT(statusWords)
  const goTo = useGoTo()
  const { pathname } = useLocation()
  const [isOpen, setIsOpen] = useState(false)
  const count = work.snapshot.jobs.length

  function openRecordingOf(job: LocalWorkJob) {
    // Closes the list even when no navigation follows, as for a job whose recording is already on
    // screen.
    setIsOpen(false)
    const href = localWorkRecordingHref(job)
    if (href && job.recordingId && !isOnRecordingPage(pathname, job.recordingId)) goTo(href)
  }

  // `asChild` gives the trigger's click handler and ARIA attributes to the pill, which therefore
  // becomes a button without an `onClick` here.
  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger asChild>
        <SidebarPill
          data-local-mode-status="working"
          aria-label={t('localModeWorkingLabel', { count })}
          tone="busy"
          text={t('localModeWorking')}
          detail={number(count)}
        />
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="start"
        aria-label={t('localWorkList')}
        className="w-90 p-2"
        // The first button in it may be a Cancel.
        onOpenAutoFocus={focusPanel}
      >
        <h2 className="px-3 pt-2 pb-1 font-strong text-head">{t('localWorkList')}</h2>
        <LocalWorkList work={work} onOpen={openRecordingOf} />
      </PopoverContent>
    </Popover>
  )
}
