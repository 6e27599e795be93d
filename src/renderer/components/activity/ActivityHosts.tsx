import { useThemeStore } from '@renderer/stores/theme'
import { Toaster } from 'sonner'

/** Mounted once in the main window. */
export function ActivityHosts() {
  return <Toaster theme={useThemeStore((theme) => theme.resolvedTheme)} />
}
