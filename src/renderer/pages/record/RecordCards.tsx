import { type StartTile, StartTiles } from '@renderer/components/recording/StartTiles'
import { useT } from '@renderer/lib/i18n'
import type { RecordTab } from '@renderer/lib/navigation/hubs'
import { recordWords } from './words'

const VOICES = (
  <>
    <path d="M2 19v6M8.2 12v20M14.4 4v36" className="stroke-voice-1" />
    <path d="M20.6 14v16M26.8 2v40M33 11v22" className="stroke-voice-4" />
    <path d="M39.2 17v10M45.4 6v32M51.6 14v16" className="stroke-voice-3" />
    <path d="M57.8 9v26M64 15v14M70 20v4" className="stroke-voice-2" />
  </>
)

const SCREEN = (
  <>
    <rect x="1" y="1" width="70" height="42" rx="7" className="stroke-2 stroke-line2" />
    <path d="M22 20v4M29 15v14M36 12v20M43 17v10M50 20v4" className="stroke-tx2" />
  </>
)

const DICTATION = (
  <>
    <path d="M2 19v6M9 10v24M16 4v36M23 16v12" className="stroke-tx2" />
    <path d="M34 12h36M34 22h28M34 32h17" className="stroke-line2" />
  </>
)

export function RecordCards({ onPick }: { onPick(tile: RecordTab): void }) {
  const { t } = useT(recordWords)
  const tiles: StartTile<RecordTab>[] = [
    { id: 'meeting', icon: VOICES, title: t('recordCardMeetingTitle'), body: t('recordCardMeetingSubtitle') },
    { id: 'screen', icon: SCREEN, title: t('recordCardScreenTitle'), body: t('recordCardScreenSubtitle') },
    { id: 'live', icon: DICTATION, title: t('recordCardLiveTitle'), body: t('recordCardLiveSubtitle') },
  ]
  return <StartTiles tiles={tiles} onPick={onPick} />
}
