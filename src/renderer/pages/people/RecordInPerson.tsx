import { useInPersonEnabled } from '@renderer/components/voice/conversation/in-person-enabled'
import { refreshPeopleAndVoices } from '@renderer/lib/people/queries'
import { useDeviceOnlyVoices, useOwnerFirstName } from '@renderer/lib/voice/queries'
import type { PersonSummary } from '@shared/cloud/people'
import { lazy, Suspense } from 'react'

/** Loaded when it is needed: it can listen to a conversation, which most visits to People never do. */
const MetInPersonDialog = lazy(async () => ({
  default: (await import('@renderer/components/voice/conversation/MetInPersonDialog')).MetInPersonDialog,
}))

/** Somebody is asked in the user's name, so there has to be one. */
export function useCanRecordInPerson(): boolean {
  const isEnabled = useInPersonEnabled()
  return useOwnerFirstName() !== null && isEnabled
}

/** What to offer for somebody on People. A voice that is kept here alone is their choice, and stays the only one. */
export function useRecordInPerson({ key, voice, notPerson }: PersonSummary): { offered: boolean; another: boolean } {
  const canRecord = useCanRecordInPerson()
  const isKeptHere = useDeviceOnlyVoices().some(({ personKey }) => personKey === key)
  const isOpen = canRecord && !isKeptHere && !notPerson
  const isSaved = voice?.status === 'approved'
  return { offered: isOpen && !isSaved, another: isOpen && isSaved }
}

interface RecordInPersonDialogProps {
  person: Pick<PersonSummary, 'key' | 'name' | 'email'>
  onSaved?(): void
  onClose(): void
}

/** Mounted while it is open. */
export function RecordInPersonDialog({ person: { key, name, email }, onSaved, onClose }: RecordInPersonDialogProps) {
  const requesterName = useOwnerFirstName()
  return (
    <Suspense>
      <MetInPersonDialog
        open
        onOpenChange={onClose}
        requesterName={requesterName}
        person={{ key, name, email }}
        onSaved={() => {
          refreshPeopleAndVoices()
          onSaved?.()
        }}
      />
    </Suspense>
  )
}
