import { ensureAIConsent } from '@renderer/lib/consent'
import { getT } from '@renderer/lib/i18n'
import { NO_LANGUAGE_MODEL } from '@shared/cloud/ai'
import { type MeetingAskStreamError, type MeetingAskStreamRequest, streamMeetingAnswer } from './stream-answer'
import type { AskAnswer, AskOptions } from './types'
import { askWords } from './words'

export async function askInCloud(request: MeetingAskStreamRequest, onChunk: AskOptions['onChunk']): Promise<AskAnswer> {
  const { t } = getT(askWords)
  if (!(await ensureAIConsent(t('meetingAskConsentReason'))))
    return { outcome: 'notice', text: t('meetingAskNoConsent') }

  let text = ''
  return new Promise((resolve, reject) => {
    streamMeetingAnswer(request, {
      onChunk(piece) {
        text += piece
        onChunk?.(text)
      },
      onDone({ model }) {
        if (text.trim()) resolve({ outcome: 'answered', text: text.trim(), source: 'cloud', model })
        else resolve({ outcome: 'failed', text: '', error: t('meetingAskEmpty') })
      },
      onError: (error) => resolve(answerOfError(error, text)),
    }).catch(reject)
  })
}

function answerOfError(error: MeetingAskStreamError, text: string): AskAnswer {
  const { t } = getT(askWords)
  switch (error.code) {
    case 'ABORTED':
      return { outcome: 'stopped', text }
    case 'LOCAL_MODE':
      return { outcome: 'notice', text: t('meetingAskStaysHere') }
    case 'RATE_LIMIT':
      return { outcome: 'failed', text, error: t('meetingAskRateLimit', { seconds: error.retryAfterSec }) }
    case 'STREAM':
      return { outcome: 'failed', text, error: error.message, needsModel: error.serviceCode === NO_LANGUAGE_MODEL }
  }
}
