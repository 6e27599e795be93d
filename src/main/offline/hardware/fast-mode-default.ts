import { getSetting } from '@main/database/settings'
import { isRecord, parseJson } from '@shared/json'
import { type FastModeDefault, pickFastModeDefault } from '@shared/models/fast-mode'
import { LOCAL_PACE_SETTING_KEY, parseLocalPace, trustedSpeed } from '@shared/models/local-pace'

/** `isGpuBuild`: the installed speech engine is built for a graphics card. */
export function computeFastModeDefault(isGpuBuild: boolean): FastModeDefault {
  return pickFastModeDefault({
    graphicsCard: whisperOnGraphicsCard(isGpuBuild),
    measuredSpeed: measuredTranscribeSpeed(),
  })
}

/** A build for a graphics card falls back to the processor when it finds none. */
export function whisperOnGraphicsCard(isGpuBuild: boolean): boolean {
  return isGpuBuild && getSetting('whisper_backend_active') !== 'cpu'
}

/** Times real time: of the files transcribed here, else of the fastest final pass on the processor. */
function measuredTranscribeSpeed(): number | null {
  return trustedSpeed(parseLocalPace(getSetting(LOCAL_PACE_SETTING_KEY))) ?? fastestProcessorPass()
}

function fastestProcessorPass(): number | null {
  const stored = parseJson(getSetting('final_transcript_pass_speed'))
  const speeds = Object.entries(isRecord(stored) ? stored : {}).flatMap(([key, speed]) =>
    key.startsWith('cpu:') && typeof speed === 'number' ? speed : [],
  )
  return Math.max(0, ...speeds) || null
}
