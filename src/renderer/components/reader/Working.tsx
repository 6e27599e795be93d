import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { useWaitsForMeeting } from '@renderer/lib/local-mode/use-local-work'
import { localWorkWords } from '@renderer/lib/local-mode/words'
import { allIdsOf, type KnownRecording } from '@shared/recordings/copies'

/** A quiet line for something that is still being made. */
export function Working({ children }: { children: string }) {
  return (
    <p role="status" className="flex items-start gap-2 text-tx2">
      <Spinner className="mt-0.75 size-3.5 shrink-0" />
      {children}
    </p>
  )
}

interface WorkingHereProps {
  of: KnownRecording
  /** In place of "This follows …". */
  held?: string
  children: string
}

/** The same for a step that this computer takes, which has to wait while it records a meeting. */
export function WorkingHere({ of, held, children }: WorkingHereProps) {
  const { t } = useT(localWorkWords)
  return <Working>{useWaitsForMeeting(allIdsOf(of)) ? (held ?? t('localWorkAfterMeeting')) : children}</Working>
}
