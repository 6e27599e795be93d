import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Textarea } from '@renderer/components/ui/Textarea'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import {
  claimCheckin,
  claimReviewRequest,
  newestCompletedRecently,
  postCheckinAnswer,
} from '@renderer/lib/feedback/feedback-checkin'
import {
  dismissStoreRating,
  hasRefusedStoreRatings,
  rateInStore,
  refuseStoreRatings,
  useIsWindowsStore,
} from '@renderer/lib/feedback/store-review'
import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { CHECKIN_COMMENT_MAX, CHECKIN_MOODS, type CheckinMood, type FeedbackKind } from '@shared/cloud/feedback'
import { useEffect, useRef, useState } from 'react'
import { checkinWords } from './words'

/** At most one request for feedback in each visit of Home, and only when the service grants it. */
export function HomeFeedback() {
  const isStore = useIsWindowsStore()
  const { data, isPending } = useTranscripts()
  const hasAsked = useRef(false)
  const [kind, setKind] = useState<FeedbackKind | null>(null)

  useEffect(() => {
    if (isStore === undefined || isPending || hasAsked.current) return
    hasAsked.current = true
    const isReview = isStore && !hasRefusedStoreRatings() && newestCompletedRecently(data ?? [])
    void (isReview ? claimReviewRequest() : claimCheckin()).then(
      (isGranted) => isGranted && setKind(isReview ? 'review' : 'checkin'),
    )
  }, [isStore, isPending, data])

  if (!kind) return null
  const done = () => setKind(null)
  const Request = kind === 'review' ? StoreRating : Checkin
  return <Request onDone={done} />
}

interface FeedbackCardProps {
  onDone(): void
}

function StoreRating({ onDone }: FeedbackCardProps) {
  const { t } = useT(checkinWords)
  const closeWith = (answer: () => void) => () => {
    answer()
    onDone()
  }
  return (
    <Card>
      <h2 className="font-strong text-head">{t('rateTitle')}</h2>
      <p className="mt-1 text-pretty text-tx2">{t('rateBody')}</p>
      <div className="mt-4 flex flex-wrap gap-2">
        <Button onClick={closeWith(rateInStore)}>{t('rate')}</Button>
        <Button variant="ghost" onClick={closeWith(dismissStoreRating)}>
          {t('notNow')}
        </Button>
        <Button variant="ghost" onClick={closeWith(refuseStoreRatings)}>
          {t('neverAsk')}
        </Button>
      </div>
    </Card>
  )
}

const MOOD_WORDS = { good: 'moodGood', mixed: 'moodMixed', bad: 'moodBad' } as const

function Checkin({ onDone }: FeedbackCardProps) {
  const { t } = useT(checkinWords)
  const [mood, setMood] = useState<CheckinMood | ''>('')
  const [comment, setComment] = useState('')
  const [state, setState] = useState<'asking' | 'failed' | 'sent'>('asking')
  const [send, isSending] = useBusyAction(async () => {
    if (!mood) return
    try {
      await postCheckinAnswer({ mood, ...(comment.trim() && { comment: comment.trim() }) })
      setState('sent')
    } catch (error) {
      console.warn('[Home] the answer was not sent:', error)
      setState('failed')
    }
  })

  if (state === 'sent') {
    return (
      <Card>
        <p role="status">{t('thanks')}</p>
      </Card>
    )
  }
  return (
    <Card>
      <h2 className="mb-3 font-strong text-head">{t('question')}</h2>
      <SegmentedControl aria-label={t('question')} value={mood} onValueChange={setMood}>
        {CHECKIN_MOODS.map((each) => (
          <Segment key={each} value={each}>
            {t(MOOD_WORDS[each])}
          </Segment>
        ))}
      </SegmentedControl>
      {mood && (
        <Textarea
          className="mt-3"
          aria-label={t('comment')}
          placeholder={t('comment')}
          maxLength={CHECKIN_COMMENT_MAX}
          value={comment}
          onChange={(event) => setComment(event.target.value)}
        />
      )}
      {state === 'failed' && (
        <p role="alert" className="mt-2 text-small text-bad">
          {t('notSent')}
        </p>
      )}
      <div className="mt-3 flex gap-2">
        {mood && (
          <Button loading={isSending} onClick={send}>
            {t('send')}
          </Button>
        )}
        <Button variant="ghost" onClick={onDone}>
          {t('notNow')}
        </Button>
      </div>
    </Card>
  )
}
