import { useT } from '@renderer/lib/i18n'
import { useLocalWork } from './use-local-work'
import { localWorkWords } from './words'

/** What a question waits for, as a sentence. Null once the model on this computer works on one: it does one job at a time. */
export function useQuestionWait(): string | null {
  const { t } = useT(localWorkWords)
  const { jobs, waitingForMeeting } = useLocalWork().snapshot
  const questions = jobs.filter(({ task }) => task === 'question')
  if (questions.length === 0 || questions.some(({ state }) => state === 'running')) return null
  if (waitingForMeeting) return t('txChatWaitingForMeeting')
  const running = jobs.filter(({ state }) => state === 'running')
  const ahead = running.find(({ kind }) => kind === 'ai') ?? running[0]
  if (!ahead) return null
  const task = t('localWorkTask', { task: ahead.task })
  return t('txChatWaitingForWork', {
    name: ahead.subject ? t('localWorkJobName', { task, subject: ahead.subject }) : task,
  })
}
