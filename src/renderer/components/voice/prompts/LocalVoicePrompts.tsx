/*
 * Two one-time messages about finding the user's voice on this computer: a question with yes and
 * no, and a notice with a link. Both look up in an effect whether they are due, and remember the
 * id of the user they are due for, so that a change of user hides them until the new lookup has
 * answered. They differ in when they are settled: the question when it is answered, the notice as
 * soon as it is put on screen.
 */
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { markLocalVoiceOptInAnswered, shouldShowLocalVoiceOptIn } from '@renderer/lib/voice/own-voice-prompts'
import { PEOPLE_YOU_PATH } from '@renderer/lib/voice/you-path'
import { useEffect, useState } from 'react'
import { useNavigate } from 'react-router'
import { voicePointerWords, voicePromptWords } from './words'

/** Asks once whether recordings on this computer may be searched for the user's voice. */
export function LocalVoiceOptInPrompt() {
  const { t } = useT(voicePromptWords)
  const userId = useAuthStore((state) => state.user?.id)
  const [askedUser, setAskedUser] = useState<string>()
  useEffect(() => {
    if (!userId) return
    let isGone = false
    void shouldShowLocalVoiceOptIn(userId).then((isDue) => isDue && !isGone && setAskedUser(userId))
    return () => {
      isGone = true
    }
  }, [userId])
  if (!userId || askedUser !== userId) return null

  // The answer is noted for this user and the card closes before the main process has replied. If
  // that call fails, the failure is logged and the card stays closed.
  function answer(on: boolean): void {
    if (userId) markLocalVoiceOptInAnswered(userId)
    setAskedUser(undefined)
    desktop.offline.voice.setOptIn(on).catch(logFailure('[LocalVoice] answer not kept:'))
  }
  return (
    <Card className="col-span-full flex flex-wrap items-center gap-x-6 gap-y-3">
      <div className="min-w-0 flex-1 basis-64">
        <h2 className="font-strong text-head">{t('localVoiceOptInTitle')}</h2>
        <p className="text-pretty text-tx2">{t('localVoiceOptInBody')}</p>
      </div>
      <div className="flex gap-2">
        <Button variant="ghost" onClick={() => answer(false)}>
          {t('localVoiceOptInNo')}
        </Button>
        <Button onClick={() => answer(true)}>{t('localVoiceOptInYes')}</Button>
      </div>
    </Card>
  )
}

/** Tells once that the main process has begun to find the user's voice without having asked. */
export function LocalVoiceDefaultOnNotice() {
  const { t } = useT(voicePromptWords)
  const ask = useT(voicePointerWords)
  const navigate = useNavigate()
  const userId = useAuthStore((state) => state.user?.id)
  const [toldUser, setToldUser] = useState<string>()
  useEffect(() => {
    if (!userId) return
    let isGone = false
    async function tell() {
      const status = await desktop.offline.voice
        .status()
        .catch(logFailure('[LocalVoiceDefaultOnNotice] status failed:'))
      // A status call that failed leaves nothing to read here, so no notice appears. The check of
      // `isGone` stands before the two lines below, so a notice that was not drawn is not reported
      // as shown.
      if (!status?.defaultOnNoticeDue || isGone) return
      setToldUser(userId)
      // Reported on display, not on dismissal: a user who closes the window without touching the
      // banner has still been told.
      await desktop.offline.voice.defaultOnNoticeShown().catch(logFailure('[LocalVoiceDefaultOnNotice] not noted:'))
    }
    void tell()
    return () => {
      isGone = true
    }
  }, [userId])
  if (!userId || toldUser !== userId) return null

  const hide = () => setToldUser(undefined)
  const openYou = () => {
    // The notice is cleared first, so it does not linger if the page it stands on stays mounted
    // after the navigation.
    hide()
    void navigate(PEOPLE_YOU_PATH)
  }
  return (
    <NotificationBanner
      intent="info"
      title={t('localVoiceDefaultOnNotice')}
      action={{ label: ask.t('youPointerOpen'), onClick: openYou }}
      onDismiss={hide}
      className="col-span-full"
    />
  )
}
