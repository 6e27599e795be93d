/*
 * Folds one measurement, seconds of audio against milliseconds of work, into the pace that is
 * stored as JSON in the settings.
 */
import { getSetting } from '@main/database/settings'
import { changeSetting } from '@main/settings'
import { createLogger } from '@node/log'
import { addLocalPaceSample, LOCAL_PACE_SETTING_KEY, parseLocalPace } from '@shared/models/local-pace'

const log = createLogger('local-pace')

/** Never throws: a measurement must not fail the job that made it. */
export function recordLocalPace({ audioSec, workMs }: { audioSec?: number; workMs: number }): void {
  // Without a length of audio there is nothing to set the work against.
  if (audioSec === undefined) return
  try {
    const previous = parseLocalPace(getSetting(LOCAL_PACE_SETTING_KEY))
    const pace = addLocalPaceSample(previous, audioSec, workMs)
    // Compared by identity: when the sample leaves the same object in place, no setting is
    // written.
    if (pace !== previous) changeSetting(LOCAL_PACE_SETTING_KEY, JSON.stringify(pace))
  } catch (error) {
    log.warn('measurement not stored:', error)
  }
}
