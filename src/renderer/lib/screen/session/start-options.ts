import { takeStartCollections } from '@renderer/lib/collections/start-collections'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { StartEngine } from '@renderer/lib/local-mode/start-engine'
import {
  rememberScreenStartCollections,
  rememberScreenStartEngine,
  rememberScreenStartLanguage,
} from '@renderer/lib/recording/screen-start-choices'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { rememberChosenLanguage } from '@renderer/lib/transcript/chosen-languages'
import { create } from 'zustand'

interface ScreenStartOptions {
  /** Who transcribes the finished recording. Null until the person picks: then it is as for a meeting. */
  engine: StartEngine | null
  /** Empty: it is detected. */
  language: string
  pick(engine: StartEngine): void
  pickLanguage(language: string): void
}

export const useScreenEngineStore = create<ScreenStartOptions>((set) => ({
  engine: null,
  language: '',
  pick: (engine) => set({ engine }),
  pickLanguage: (language) => set({ language }),
}))

onSignOutCleanup(() => useScreenEngineStore.setState(useScreenEngineStore.getInitialState()))

/** For the editor, and for the upload, which may come after a restart. */
export function rememberStartOptions(
  sessionId: string,
  engine: StartEngine,
  language: string,
  sourceName: string,
): void {
  rememberScreenStartEngine(sessionId, engine)
  rememberScreenStartLanguage(sessionId, language)
  rememberScreenStartCollections(
    sessionId,
    takeStartCollections().map(({ id }) => id),
  )
  if (language) rememberChosenLanguage(language)
  desktop.recorder
    .setStartChoices(sessionId, engine, language, sourceName)
    .catch(logFailure('[ScreenRecordingTab] a crash would lose the choices:'))
}
