import { isWritingInDialog, leaveDialogThen } from '@renderer/components/ui/use-leave-question'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { parsePath } from 'react-router'

/**
 * Goes where the tray, a notification or the calendar leads. Whoever is writing in a dialog is asked first. Nobody may be
 * there to answer when a meeting begins, so that starts beside the dialog.
 */
export function useGoFromOutside(): (route: string) => void {
  const goTo = useGoTo()
  const ask = (route: string) => leaveDialogThen(() => goTo(route))
  return (route) => {
    if (!isWritingInDialog()) return goTo(route)
    void startBeside(route, ask)
      .catch((error) => console.warn('[Meeting] it can start only on its page:', error))
      .then((isDone) => isDone || ask(route))
  }
}

async function startBeside(route: string, navigate: (route: string) => void): Promise<boolean> {
  const { quicknote, calrec, bar } = Object.fromEntries(new URLSearchParams(parsePath(route).search))
  if (!quicknote && !calrec && !bar) return false
  // It brings the recorders' code, which most windows never need.
  const { startFromElsewhere } = await import('@renderer/meeting/start/start-by-link')
  return startFromElsewhere({ calrec, bar }, navigate)
}
