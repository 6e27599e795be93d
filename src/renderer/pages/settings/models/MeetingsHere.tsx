import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useStartEngine } from '@renderer/lib/local-mode/start-engine'
import { useState } from 'react'
import { modelWords } from './words'

/** Files are transcribed here as soon as this computer can. Meetings begin in the cloud until somebody says otherwise. */
export function MeetingsHere() {
  const { t } = useT(modelWords)
  const { engine, localOffered, pick } = useStartEngine()
  const [wasPicked, setPicked] = useState(false)
  if (!localOffered || (engine === 'local' && !wasPicked)) return null
  return (
    <p role="status" className="mt-2 flex min-h-8 flex-wrap items-center gap-x-3 gap-y-1 text-tx2">
      {t(engine === 'local' ? 'localMeetingsHere' : 'localMeetingsInCloud')}
      {engine === 'cloud' && (
        <Button
          size="sm"
          onClick={() => {
            pick('local')
            setPicked(true)
          }}
        >
          {t('localMeetingsMoveHere')}
        </Button>
      )}
    </p>
  )
}
