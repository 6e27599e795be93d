import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { Label } from '@renderer/components/ui/Label'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { formatDate, parseDate } from '@renderer/lib/dates'
import { type MessageKey, nativeLanguageName, pickerOrder, UI_LANGUAGES, useT } from '@renderer/lib/i18n'
import { refreshPeopleAndVoices } from '@renderer/lib/people/queries'
import { useVoiceProfiles } from '@renderer/lib/voice/queries'
import { askForVoice, VoiceAskError } from '@renderer/lib/voice/requests'
import type { PersonRef } from '@shared/cloud/people'
import type { PersonVoice, VoiceAsk, VoiceAskProblem, VoiceAskResult, VoiceProfiles } from '@shared/cloud/voices'
import { joinSentences } from '@shared/text/sentences'
import { useId, useState } from 'react'
import { voiceAskWords } from './voice-words'

export interface AskedPerson extends PersonRef {
  email: string | null
  voice?: Pick<PersonVoice, 'emailAgainAt'> | null
}

const ERROR_KEYS: Record<VoiceAskProblem, MessageKey<typeof voiceAskWords>> = {
  DO_NOT_CONTACT: 'errDoNotContact',
  EMAIL_RECENTLY_SENT: 'errRecent',
  DAILY_LIMIT: 'errDaily',
  LIMIT_REACHED: 'errLimit',
  IS_YOU: 'errIsYou',
  ALREADY_APPROVED: 'errApproved',
  NO_EMAIL: 'errNoEmail',
  PERSON_HIDDEN: 'errHidden',
}

function askErrorKey(code: string | undefined): MessageKey<typeof voiceAskWords> {
  return (ERROR_KEYS as Partial<Record<string, MessageKey<typeof voiceAskWords>>>)[code ?? ''] ?? 'errGeneric'
}

/** The date until which nobody may e-mail the person again; null when one may. */
export function emailWaitOf({ voice }: Pick<AskedPerson, 'voice'>): string | null {
  const again = voice?.emailAgainAt
  return again && (parseDate(again)?.getTime() ?? 0) > Date.now() ? again : null
}

export function canEmailRequest(profiles: Pick<VoiceProfiles, 'askEmailEnabled'> | undefined, person: AskedPerson) {
  return profiles?.askEmailEnabled === true && Boolean(person.email) && emailWaitOf(person) === null
}

interface AskVoiceDialogProps {
  person: AskedPerson
  /** They were added a moment ago, and no recording knows them. */
  newPerson?: true
  onCreated?(): void
  /** Leads to the user's own voice, should the person be the user. */
  onOpenYou?(): void
  onClose(): void
}

/** Asks somebody for their voice, by a link that they open where they like. Mounted while it is open. */
export function AskVoiceDialog({ person, newPerson, onCreated, onOpenYou, onClose }: AskVoiceDialogProps) {
  const { t, locale } = useT(voiceAskWords)
  const { data: profiles } = useVoiceProfiles()
  const id = useId()
  const [isForCaptions, setForCaptions] = useState(false)
  const [language, setLanguage] = useState('any')
  const [result, setResult] = useState<AskResult | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [isYou, setIsYou] = useState(false)
  const { name, email } = person
  const canEmail = canEmailRequest(profiles, person)
  const emailWait = email && profiles?.askEmailEnabled ? emailWaitOf(person) : null

  async function ask(send: VoiceAsk['send']) {
    setError(null)
    setIsYou(false)
    try {
      const request = await askForVoice({
        personKey: person.key,
        name,
        reason: isForCaptions ? 'captions' : 'general',
        locale: language === 'any' ? undefined : language,
        send,
        newPerson,
      })
      refreshPeopleAndVoices()
      onCreated?.()
      setResult({ request, notice: send === 'email' ? 'emailNotSent' : await copy(request.url) })
    } catch (failure) {
      console.warn('[People] voice not asked for:', failure)
      const { code, retryAfter } = failure instanceof VoiceAskError ? failure : { code: undefined, retryAfter: null }
      const again = code === 'EMAIL_RECENTLY_SENT' && formatDate(retryAfter, 'date', locale)
      setIsYou(code === 'IS_YOU' && onOpenYou !== undefined)
      setError(joinSentences(t(askErrorKey(code), { name }), again && t('emailAgainFrom', { name, date: again })))
    }
  }
  const [copyLink, isCopying] = useBusyAction(() => ask('link'))
  const [sendEmail, isSending] = useBusyAction(() => ask('email'))
  const isBusy = isCopying || isSending

  return (
    <Dialog open onOpenChange={() => !isBusy && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('askTitle', { name })}</DialogTitle>
          {!result && <DialogDescription>{t('askBody')}</DialogDescription>}
        </DialogHeader>
        {result ? (
          <Asked person={person} {...result} />
        ) : (
          <>
            <div className="flex items-start gap-2.5">
              <Checkbox
                id={`${id}-captions`}
                checked={isForCaptions}
                aria-describedby={`${id}-captions-help`}
                onCheckedChange={(checked) => setForCaptions(checked === true)}
                className="mt-0.5"
              />
              <div>
                <label htmlFor={`${id}-captions`}>{t('askCaptions')}</label>
                <p id={`${id}-captions-help`} className="text-small text-tx3">
                  {t('askCaptionsHelp')}
                </p>
              </div>
            </div>
            <div className="flex flex-col gap-1.5">
              <Label htmlFor={`${id}-language`}>{t('askLanguage')}</Label>
              <Select value={language} onValueChange={setLanguage}>
                <SelectTrigger id={`${id}-language`} />
                <SelectContent>
                  <SelectItem value="any">{t('askLanguageAny')}</SelectItem>
                  {pickerOrder(UI_LANGUAGES).map((code) => (
                    <SelectItem key={code} value={code}>
                      <bdi lang={code}>{nativeLanguageName(code)}</bdi>
                    </SelectItem>
                  ))}
                </SelectContent>
              </Select>
            </div>
            {emailWait && (
              <p className="text-small text-tx2">
                {t('emailAgainFrom', { name, date: formatDate(emailWait, 'date', locale) })}
              </p>
            )}
            {canEmail && <p className="wrap-anywhere text-small text-tx2">{t('emailTo', { email: email ?? '' })}</p>}
          </>
        )}
        {isYou ? (
          <NotificationBanner
            intent="info"
            role="alert"
            title={t('youIsYouOffer', { name })}
            action={{ label: t('openYou'), onClick: () => onOpenYou?.() }}
          />
        ) : (
          error && <NotificationBanner intent="error" title={error} />
        )}
        <DialogFooter>
          {result ? (
            <Button variant="main" autoFocus onClick={onClose}>
              {t('done')}
            </Button>
          ) : (
            <>
              {canEmail && (
                <Button loading={isSending} disabled={isCopying} onClick={sendEmail}>
                  {t('emailIt')}
                </Button>
              )}
              <Button variant="main" loading={isCopying} disabled={isSending} onClick={copyLink}>
                {t('copyLink')}
              </Button>
            </>
          )}
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

interface AskResult {
  request: VoiceAskResult
  /** Above the link, when the user has to pass it on. */
  notice: 'emailNotSent' | 'linkCopied' | 'linkReady'
}

/** A page without the focus may not write to the clipboard. */
async function copy(url: string): Promise<AskResult['notice']> {
  try {
    await navigator.clipboard.writeText(url)
    return 'linkCopied'
  } catch {
    return 'linkReady'
  }
}

function Asked({ person: { name, email }, notice, request }: AskResult & { person: AskedPerson }) {
  const { t } = useT(voiceAskWords)
  if (request.emailed) {
    return (
      <p role="status" className="wrap-anywhere">
        {t('emailSentTo', { email: email ?? '' })}
      </p>
    )
  }
  return (
    <div className="flex flex-col gap-2">
      <p role="status">{t(notice, { name })}</p>
      <div className="relative rounded-row bg-muted p-3.5 pe-12">
        <p dir="auto" className="wrap-anywhere select-text whitespace-pre-wrap">
          {request.shareText}
        </p>
        <CopyButton content={request.shareText} className="absolute end-2 top-2" />
      </div>
      <p className="text-small text-tx3">{t('linkTerms')}</p>
    </div>
  )
}
