import { CollectionsField } from '@renderer/components/collections/CollectionsField'
import { CloudOfflineRadio, useEngineCardsVariant } from '@renderer/components/local-mode/CloudOfflineRadio'
import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { OptOutConfirmationModal } from '@renderer/components/local-mode/OptOutConfirmationModal'
import { WhatLeaves } from '@renderer/components/local-mode/WhatLeaves'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useT, withElementAfter } from '@renderer/lib/i18n'
import { useOfflineOptOutStore } from '@renderer/lib/local-mode/opt-out'
import { useId, useState } from 'react'
import { Link } from 'react-router'
import { importWords } from '../words'
import { TranscriptionOptions } from './TranscriptionOptions'
import type { LocalTranscriptionRouting } from './use-local-transcription-routing'

/** Where and how a panel's files or link are transcribed. */
export function EngineSection({ routing }: { routing: LocalTranscriptionRouting }) {
  const { t } = useT(importWords)
  const { readiness, options, setOptions, canFindSpeakers, engine } = routing
  const { isOnline, isReachable } = useNetworkState()
  const cards = useEngineCardsVariant()
  const isHere = engine === 'offline'
  const openSetup = () => routing.setSetupOpen(true)
  return (
    <section className="flex flex-col gap-3">
      {routing.isLocalOffered && (
        <>
          <h2 className="font-strong">{t('importWhere')}</h2>
          <CloudOfflineRadio
            {...cards}
            value={engine}
            onChange={routing.setEngine}
            cloudNote={isOnline || isReachable ? undefined : t('importCloudOffline')}
            gate={{ ok: true }}
            setupState={readiness.loaded ? readiness.overall : 'ready'}
            modelsDownloading={readiness.modelsDownloading}
            downloadProgressPercent={readiness.downloadProgressPercent}
            onSetupClick={openSetup}
            onDownloadingClick={openSetup}
          />
        </>
      )}
      {isHere && readiness.overall === 'ready' && !canFindSpeakers && (
        <p className="text-small text-tx2">
          {withElementAfter(
            t('uploadPipeDiarizationHint'),
            <Button asChild variant="link" size="sm">
              <Link to="/settings?section=models">{t('v2SettingsLocalSpeakers')}</Link>
            </Button>,
          )}
        </p>
      )}
      {engine && (
        <WhatLeaves
          start={routing.panel === 'social' ? 'link' : 'file'}
          engine={isHere ? 'local' : 'cloud'}
          isKeptHere={options.cloudSyncOptedOut && !routing.isAlwaysKeptHere}
        />
      )}
      {isHere && (
        <KeepHereBox
          checked={options.cloudSyncOptedOut}
          isAlways={routing.isAlwaysKeptHere}
          onChange={(cloudSyncOptedOut) => setOptions({ ...options, cloudSyncOptedOut })}
        />
      )}
      <div className="flex flex-wrap items-center gap-x-3">
        <h2 className="font-strong">{t('importCollections')}</h2>
        <CollectionsField
          value={options.collections}
          onChange={(collections) => setOptions({ ...options, collections })}
        />
      </div>
      <TranscriptionOptions
        options={options}
        onChange={setOptions}
        offlineMode={isHere}
        canTranslate={!isHere || routing.canTranslate}
        canFindSpeakers={!isHere || canFindSpeakers}
      />
      <OfflineSetupModal open={routing.isSetupOpen} onOpenChange={routing.setSetupOpen} />
    </section>
  )
}

interface KeepHereBoxProps {
  checked: boolean
  /** The person's default keeps every recording here. */
  isAlways: boolean
  onChange(checked: boolean): void
}

function KeepHereBox({ checked, isAlways, onChange }: KeepHereBoxProps) {
  const { t } = useT(importWords)
  const id = useId()
  const isConfirmed = useOfflineOptOutStore((optOut) => optOut.confirmedThisSession)
  const [isAsking, setAsking] = useState(false)
  return (
    <div className="flex gap-2.5">
      <Checkbox
        id={id}
        className="mt-px"
        checked={checked || isAlways}
        disabled={isAlways}
        onCheckedChange={() => (checked || isConfirmed ? onChange(!checked) : setAsking(true))}
      />
      <div>
        <label htmlFor={id}>{t('importKeepHere')}</label>
        {isAlways && <p className="text-small text-tx2">{t('importKeepHereAlways')}</p>}
      </div>
      <OptOutConfirmationModal open={isAsking} onOpenChange={setAsking} onConfirm={() => onChange(true)} />
    </div>
  )
}
