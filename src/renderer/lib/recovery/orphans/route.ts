/** Where an orphaned WAV is transcribed. A recording made on this computer never goes to the cloud on a guess. */
import { desktop, logFailure } from '@renderer/lib/desktop'

export type OrphanRoute = 'local' | 'cloud'

/** No failure: ask the person, and start the recovery again with their choice. */
export class OrphanRecoverChoiceNeeded extends Error {
  constructor() {
    super('It is not known where this recording belongs')
  }
}

export async function readOrphanModeHint(sessionId: string): Promise<OrphanRoute | 'unknown'> {
  const hint = await desktop.meeting
    .getLocalModeHint(sessionId)
    .catch(logFailure('[orphan-recover] mode hint lookup failed; asking before any upload:'))
  return hint === 'local' || hint === 'cloud' ? hint : 'unknown'
}

export async function decideOrphanRoute(sessionId: string, chosen?: OrphanRoute): Promise<OrphanRoute> {
  const route = chosen ?? (await readOrphanModeHint(sessionId))
  if (route === 'unknown') throw new OrphanRecoverChoiceNeeded()
  return route
}
