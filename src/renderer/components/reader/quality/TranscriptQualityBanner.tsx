import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { getLanguageMeta } from '@renderer/components/language/labels'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { commonWords, getT, useEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { readLastLiveLanguage } from '@renderer/lib/live/languages/suggestion'
import { localStore } from '@renderer/lib/local-store'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { useDesktopSetting } from '@renderer/lib/settings'
import { readChosenLanguages } from '@renderer/lib/transcript/chosen-languages'
import { getImproveAccuracyQuote, requestRetranscribe } from '@renderer/lib/transcript/media-requests'
import { errorCode } from '@shared/errors'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useState } from 'react'
import { defaultRetranscribeLanguage, isUnusualLanguage } from './retranscribe-language'
import { qualityWords } from './words'

const FAILURES = {
  AUDIO_UNAVAILABLE: 'txQualityAudioUnavailable',
  ALREADY_RETRANSCRIBED: 'txQualityAlreadyUsed',
} as const

/** Asks about a language that is new to the person, where another transcription is possible. */
export function TranscriptQualityBanner({ recording: { id, detail, savesTo } }: { recording: OpenRecording }) {
  const { t } = useT(qualityWords)
  const common = useT(commonWords)
  const queries = useQueryClient()
  const profile = useAuthStore(({ userProfile }) => userProfile)
  const ofComputer = useDesktopSetting('default_language')
  const others = useTranscripts().data?.filter((other) => other.id !== id)
  const chosen = [readLastLiveLanguage(), ...readChosenLanguages()]
  const known = [profile?.usual_language, ofComputer, ...chosen, useEffectiveUiLanguage()]
  const isUnusual = others && isUnusualLanguage(detail.language ?? '', [...known, ...others.map((it) => it.language)])
  const proposed = defaultRetranscribeLanguage(profile?.preferred_language || ofComputer, detail.language)
  const [picked, pick] = useState<string>()
  const dismissedKey = namespacedCacheKey('quality-dismissed', id)
  const [isDismissed, setDismissed] = useState(() => localStore.read(dismissedKey) !== null)
  const language = picked ?? proposed
  const [start, isStarting] = useBusyAction(async () => {
    try {
      await requestRetranscribe(detail.mediaId, { language })
    } catch (error) {
      const key = FAILURES[errorCode(error) as keyof typeof FAILURES] ?? 'txQualityRetranscribeStartFailed'
      console.warn('[Reader] The recording was not transcribed again:', error)
      notify('error', getT(qualityWords).t(key))
    }
    await queries.invalidateQueries({ queryKey: queryKeys.transcript(id) })
  })

  function dismiss() {
    setDismissed(true)
    localStore.write(dismissedKey, '1')
  }

  // A search for the speakers is listed there too, and says nothing of the language.
  const run = detail.qualityCheck?.retranscribe
  const hasRun = run && run.purpose !== 'speakers'
  const isInCloud = savesTo === 'cloud' && Boolean(detail.mediaId && detail.language)
  const isDoubtful = Boolean(isInCloud && isUnusual && proposed && !hasRun && !isDismissed)
  const { isSuccess: isPossible } = useQuery({
    queryKey: ['retranscribe-quote', detail.mediaId, proposed],
    queryFn: () => getImproveAccuracyQuote(detail.mediaId, proposed),
    enabled: isDoubtful,
    retry: false,
  })
  if (!isDoubtful || !isPossible) return null
  return (
    <div role="status" className="flex flex-wrap items-center gap-x-3 gap-y-2 rounded-row bg-muted py-2 ps-3.5 pe-2">
      <p className="wrap-anywhere min-w-0">
        {t('txQualityLanguage', { language: getLanguageMeta(detail.language).label })}
      </p>
      <LanguageSelect
        aria-label={t('txQualityPick')}
        className="w-44"
        value={language}
        onChange={(code) => pick(code || proposed)}
      />
      <Button loading={isStarting} onClick={() => void start()}>
        {t('txQualityAgain')}
      </Button>
      <IconButton size="sm" label={common.t('dismiss')} className="ms-auto" onClick={dismiss}>
        <X className="size-4" />
      </IconButton>
    </div>
  )
}
