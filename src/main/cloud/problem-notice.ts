/*
 * Shows a cloud problem as a translated warning box, attached to the main window if there is one.
 */
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'

/**
 * The keys also form the type of `kind`, so a new kind starts with an entry here. Both repairs
 * share a message and differ in the detail.
 */
const TEXTS = {
  repaired: { message: 'cloudRepairedMessage', detail: 'cloudRepairedDetail' },
  'repaired-in-part': { message: 'cloudRepairedMessage', detail: 'cloudRepairedInPartDetail' },
  'newer-data': { message: 'cloudUnavailableMessage', detail: 'cloudNewerDataDetail' },
  unavailable: { message: 'cloudUnavailableMessage', detail: 'cloudUnavailableDetail' },
} as const

/**
 * `dataDir` is passed to the detail text as `folder`.
 */
export interface CloudProblem {
  kind: keyof typeof TEXTS
  dataDir: string
}

export async function showCloudProblem({ kind, dataDir }: CloudProblem): Promise<void> {
  const { app, dialogs } = getShell()
  await dialogs.showMessageBox({
    type: 'warning',
    title: app.name,
    message: mainText(TEXTS[kind].message),
    detail: mainText(TEXTS[kind].detail, { folder: dataDir }),
    buttons: [mainText('dialogOk')],
    parent: getMainWindow() ?? undefined,
  })
}
