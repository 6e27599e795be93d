/** Keeps the main process's copy of a running meeting's title, names, collections and turns current, for a recovery after a crash. */
import { desktop } from '@renderer/lib/desktop'
import { isLiveMeetingStatus, type MeetingState } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'

const LIVE_STATE_DEBOUNCE_MS = SECOND
const TURNS_INTERVAL_MS = 5 * SECOND

/** The backup stops by itself when the meeting ends. Stopping sends what still waits. */
export function startLiveStateBackup(meetingSessionId: string): () => void {
  const names = new Backup('live names', (json) => desktop.meeting.saveLiveState(meetingSessionId, JSON.parse(json)))
  const turns = new Backup('live transcript', (json) => desktop.transcript.saveTurns(meetingSessionId, json))
  const readShown =
    <Value>(read: (state: MeetingState) => Value) =>
    () =>
      useMeetingStore.getState().meetingSessionId === meetingSessionId ? read(useMeetingStore.getState()) : null
  const readNames = readShown(({ title, speakerNames, autoNamedSpeakerLabels, startCollections }) => ({
    title,
    speakerNames,
    autoNamedSpeakerLabels,
    collectionIds: startCollections.map(({ id }) => id),
  }))
  const readTurns = readShown((state) => state.transcriptTurns)

  const unsubscribe = useMeetingStore.subscribe((state, previous) => {
    if (state.meetingSessionId !== meetingSessionId || !isLiveMeetingStatus(state.status)) return stop()
    const hasChanged = (...fields: (keyof MeetingState)[]) => fields.some((field) => state[field] !== previous[field])
    if (hasChanged('title', 'speakerNames', 'autoNamedSpeakerLabels', 'startCollections'))
      names.sendIn(LIVE_STATE_DEBOUNCE_MS, readNames)
    // Turns change all the time, so their wait is not started anew. A name typed on a turn is stored in the turn.
    if (hasChanged('speakerOverrides')) turns.sendIn(LIVE_STATE_DEBOUNCE_MS, readTurns)
    else if (hasChanged('transcriptTurns') && !turns.isWaiting) turns.sendIn(TURNS_INTERVAL_MS, readTurns)
  })

  function stop(): void {
    unsubscribe()
    if (names.isWaiting) names.send(readNames())
    if (turns.isWaiting) turns.send(readTurns())
  }

  names.send(readNames())
  return stop
}

/** Sends a value unless it is the one that was last saved. Never throws. */
class Backup {
  #lastSent = ''
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly subject: string,
    private readonly save: (json: string) => Promise<{ saved: boolean; error?: string }>,
  ) {}

  get isWaiting(): boolean {
    return this.#timer !== undefined
  }

  sendIn(delayMs: number, read: () => object | null): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.send(read()), delayMs)
  }

  send(value: object | null): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const json = JSON.stringify(value)
    if (!value || json === this.#lastSent) return
    this.#lastSent = json
    const fail = (error: unknown) => {
      this.#lastSent = ''
      console.warn(`[Meeting] ${this.subject} not kept for crash recovery:`, error)
    }
    this.save(json).then(({ saved, error }) => saved || fail(error), fail)
  }
}
