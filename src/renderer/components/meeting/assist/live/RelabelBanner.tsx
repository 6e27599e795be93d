import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'
import { Users } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { assistWords } from '../words'

const RELABEL_BANNER_AUTO_DISMISS_MS = 8 * SECOND

/** Shows the banner when a speaker revision arrives while this is on screen. */
export function RelabelNotice() {
  const relabels = useMeetingStore((meeting) => meeting.speakerRelabels)
  const [seen, setSeen] = useState(relabels)
  return <RelabelBanner visible={relabels !== seen && relabels.length > 0} onDismiss={() => setSeen(relabels)} />
}

export function RelabelBanner({ visible, onDismiss }: { visible: boolean; onDismiss(): void }) {
  const { t } = useT(assistWords)
  const dismiss = useEffectEvent(onDismiss)
  useEffect(() => {
    if (!visible) return
    const timer = setTimeout(() => dismiss(), RELABEL_BANNER_AUTO_DISMISS_MS)
    return () => clearTimeout(timer)
  }, [visible])
  return (
    visible && <NotificationBanner intent="info" icon={Users} title={t('meetingPanelRelabel')} onDismiss={onDismiss} />
  )
}
