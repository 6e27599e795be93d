import { tray } from '@bridge/namespaces/tray'
import { getOverlayTrayLabel } from '@main/overlays/config'
import { getShell } from '@main/shell'
import { getMainStringsLocale, mainText } from '@main/strings'
import { runTrayUpdateCheck } from '@main/updates'
import { getMainWindow, showMainWindowAt } from '@main/window/main-window'
import { safeSend } from '@main/window/push'
import type { MainStringKey } from '@shared/main-strings'
import type { MenuItem } from '@shell/api'
import { formatTrayEventTime, type TrayEventRow, trayUpcomingEvents } from './upcoming-events'

const WORDS = {
  show: 'trayShow',
  record: 'trayRecord',
  stop: 'trayStop',
  upNext: 'trayUpNext',
  noUpcoming: 'trayNoUpcoming',
  settings: 'traySettings',
  checkUpdates: 'trayCheckUpdates',
  quit: 'trayQuit',
} satisfies Record<string, MainStringKey>

const SEPARATOR: MenuItem = { type: 'separator' }
const MAX_TITLE_LENGTH = 40

export function buildTrayMenu(isRecording: boolean): MenuItem[] {
  return [
    { label: word('show'), click: () => showMainWindowAt() },
    { label: word(isRecording ? 'stop' : 'record'), click: toggleRecording },
    SEPARATOR,
    ...calendarItems(),
    { label: word('settings'), click: () => showMainWindowAt('/settings') },
    { label: word('checkUpdates'), click: runTrayUpdateCheck },
    SEPARATOR,
    { label: word('quit'), click: () => getShell().app.quit() },
  ]
}

function word(name: keyof typeof WORDS): string {
  return getOverlayTrayLabel(name) ?? mainText(WORDS[name])
}

/** The window comes first, so that no recording starts out of sight. */
function toggleRecording(): void {
  showMainWindowAt()
  safeSend(getMainWindow(), tray.onToggleRecording)
}

function calendarItems(): MenuItem[] {
  const events = trayUpcomingEvents()
  if (!events) return []
  const heading = { label: word(events.length > 0 ? 'upNext' : 'noUpcoming'), enabled: false }
  return [heading, ...events.map(eventItem), SEPARATOR]
}

function eventItem({ title, start_time }: TrayEventRow): MenuItem {
  const letters = [...title.replaceAll(/\s+/g, ' ').trim()]
  const shortTitle = letters.length > MAX_TITLE_LENGTH ? [...letters.slice(0, MAX_TITLE_LENGTH - 1), '…'] : letters
  return {
    label: `${formatTrayEventTime(start_time, Date.now(), getMainStringsLocale())}  ${shortTitle.join('')}`,
    click: () => showMainWindowAt('/calendar'),
  }
}
