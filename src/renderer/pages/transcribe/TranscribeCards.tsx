import { type StartTile, StartTiles } from '@renderer/components/recording/StartTiles'
import { useT } from '@renderer/lib/i18n'
import type { TranscribeTab } from '@renderer/lib/navigation/hubs'
import { transcribeWords } from './words'

const FILE = (
  <>
    <path d="M8 1h22l13 13v22a7 7 0 0 1-7 7H8a7 7 0 0 1-7-7V8a7 7 0 0 1 7-7z" className="stroke-2 stroke-line2" />
    <path d="M9 24v4M15.5 19v14M22 15v21M28.5 20v12M35 24v4" className="stroke-acc2" />
  </>
)

const LINK = (
  <>
    <rect x="1" y="11" width="70" height="22" rx="11" className="stroke-2 stroke-line2" />
    <path d="M13 21v2M20 18.5v7M27 20v4" className="stroke-tx2" />
    <path d="M36 22h23" className="stroke-line2" />
  </>
)

const CLOUD = (
  <>
    <path d="M13 41a12 12 0 0 1-1-24 17 17 0 0 1 33-1 12.5 12.5 0 0 1 0 25z" className="stroke-2 stroke-line2" />
    <path d="M22 24v5M29 19v14M36 23v7" className="stroke-tx2" />
  </>
)

export function TranscribeCards({ onSelectTab }: { onSelectTab(tab: TranscribeTab): void }) {
  const { t } = useT(transcribeWords)
  const tiles: StartTile<TranscribeTab>[] = [
    { id: 'upload', icon: FILE, title: t('transcribeCardUploadTitle'), body: t('transcribeCardUploadSubtitle') },
    { id: 'social', icon: LINK, title: t('transcribeCardSocialTitle'), body: t('transcribeCardSocialSubtitle') },
    {
      id: 'cloud',
      icon: CLOUD,
      title: t('transcribeCardCloudTitle'),
      body: t('transcribeCardCloudSubtitle'),
      unavailableReason: t('transcribeCardCloudComing'),
    },
  ]
  return <StartTiles tiles={tiles} onPick={onSelectTab} />
}
