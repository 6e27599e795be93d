/** Where files and links are transcribed. The last pick is remembered for each user. */
import type { RoutingChoice } from '@renderer/components/local-mode/routing-state'
import { useShowLocalMode } from '@renderer/lib/local-mode/show-local-mode'
import { localStore } from '@renderer/lib/local-store'
import { namespacedCacheKey, onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { create } from 'zustand'

interface Pick {
  engine: RoutingChoice
  wasAlwaysKeptHere: boolean
}

const storageKey = () => namespacedCacheKey('start-engine', 'transcribe')
const usePick = create<{ pick?: Pick }>(() => ({}))

onSignOutCleanup(() => usePick.setState({ pick: undefined }))

interface Needs {
  /** Undefined while it is not known. */
  canTranscribeHere: boolean | undefined
  /** The person's default keeps every recording here. The cloud then has to be picked anew. */
  isAlwaysKeptHere: boolean
}

export function usePanelEngine({ canTranscribeHere, isAlwaysKeptHere }: Needs) {
  const { showLocalMode, loaded } = useShowLocalMode()
  const pick = usePick((state) => state.pick)

  /** Null while it depends on what is not known yet. */
  function findEngine(): RoutingChoice | null {
    if (!loaded) return null
    if (!showLocalMode) return 'cloud'
    if (pick?.wasAlwaysKeptHere === isAlwaysKeptHere) return pick.engine
    if (isAlwaysKeptHere) return 'offline'
    const remembered = localStore.read(storageKey())
    if (remembered === 'cloud' || remembered === 'offline') return remembered
    if (canTranscribeHere === undefined) return null
    return canTranscribeHere ? 'offline' : 'cloud'
  }

  return {
    engine: findEngine(),
    isLocalOffered: showLocalMode,
    setEngine(engine: RoutingChoice) {
      localStore.write(storageKey(), engine)
      usePick.setState({ pick: { engine, wasAlwaysKeptHere: isAlwaysKeptHere } })
    },
  }
}
