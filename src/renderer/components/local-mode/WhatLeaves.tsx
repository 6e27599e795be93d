/** The one place that says what of a recording leaves this computer. Every start shows it, before there is anything to send. */
import { cn } from '@renderer/components/ui/cn'
import { useAIConsentStatus } from '@renderer/lib/consent/use-consent'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { rememberWhatLeavesSeen, type StartEngine } from '@renderer/lib/local-mode/start-engine'
import { LOCAL_MODE_SETTINGS, localModeSetting } from '@renderer/lib/navigation/paths'
import { useDesktopSetting } from '@renderer/lib/settings'
import { atLeast, normalizeSyncLevel, type SyncLevel } from '@shared/recordings/levels'
import { CloudUpload, Laptop } from 'lucide-react'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { localModeViewWords } from './words'

interface WhatLeavesProps {
  start: 'meeting' | 'screen' | 'file' | 'link'
  engine: StartEngine
  /** The meeting's screen is filmed. */
  hasFilm?: boolean
  /** The person keeps this very recording here. */
  isKeptHere?: boolean
  /** The choice between the cloud and this computer stands elsewhere. */
  isOnlyShown?: boolean
  className?: string
}

export function WhatLeaves({ start, engine, hasFilm, isKeptHere = false, isOnlyShown, className }: WhatLeavesProps) {
  const { t } = useT(localModeViewWords)
  // Once the person has gone on from here.
  useEffect(() => rememberWhatLeavesSeen, [])
  const { showLocalMode } = useShowLocalMode()
  const what = useWhatLeavesFromHere(start, isKeptHere)
  const isLocal = engine === 'local'
  const Icon = isLocal && what === 'nothing' ? Laptop : CloudUpload

  function whereToChange(): string | null {
    if (isLocal) return isKeptHere ? null : localModeSetting('keep')
    if (!showLocalMode) return LOCAL_MODE_SETTINGS
    return isOnlyShown ? '/settings?section=recording' : null
  }
  const href = whereToChange()

  return (
    <p data-what-leaves={isLocal ? what : 'cloud'} className={cn('flex gap-2 text-small text-tx2', className)}>
      <Icon className="mt-px size-4 text-tx3" />
      <span className="text-pretty">
        {withElementAfter(
          isLocal ? t('whatLeavesHere', { what }) : t('whatLeavesCloud', { start: hasFilm ? 'film' : start }),
          href && (
            <Link to={href} className="rounded-mark font-label text-acctx underline-offset-3 hover:underline">
              {t('whatLeavesChange')}
            </Link>
          ),
        )}
      </span>
    </p>
  )
}

/** `words`: cloud AI reads them, and nothing is kept there. */
type Leaving = 'nothing' | 'words' | 'text' | 'sound' | 'everything'

const LEAVING: Record<SyncLevel, Leaving> = { local: 'nothing', text: 'text', audio: 'sound', everything: 'everything' }

function useWhatLeavesFromHere(start: WhatLeavesProps['start'], isKeptHere: boolean): Leaving {
  const defaultLevel = normalizeSyncLevel(useDesktopSetting('offline_default_sync_level'))
  const mayCloudAiRead = useDesktopSetting('local_recordings_ai') === 'cloud'
  const isCheckedInCloud = useDesktopSetting('local_cloud_check_after_meeting') === 'true'
  const hasConsent = useAIConsentStatus() === 'granted'
  const level = isKeptHere ? 'local' : defaultLevel
  if (start === 'meeting' && hasConsent) {
    if (level === 'local' && mayCloudAiRead) return 'words'
    if (atLeast(level, 'text') && !atLeast(level, 'audio') && isCheckedInCloud) return 'sound'
  }
  return LEAVING[level]
}
