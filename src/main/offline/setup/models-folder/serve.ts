import { offlineModelsFolder } from '@bridge/namespaces/offline/models-folder'
import { combineStops } from '@main/lifecycle'
import { locateModelsDir } from '@main/offline/models/folder'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { mainText } from '@main/strings'
import { getMainWindow } from '@main/window/main-window'
import { broadcast } from '@main/window/push'
import type { Unsubscribe } from '@shared/events'
import type { ModelsFolderController } from './controller'

export function serveModelsFolder(controller: ModelsFolderController): Unsubscribe {
  return combineStops(
    controller.on('progress', (progress) => broadcast(offlineModelsFolder.onProgress, progress)),
    controller.on('done', (done) => broadcast(offlineModelsFolder.onDone, done)),
    serve(offlineModelsFolder, {
      describe: () => controller.describe(),
      async chooseAndMove() {
        const refusal = controller.getBusyRefusal()
        if (refusal) return { ok: false, refusal }
        const title = mainText('modelsFolderPickerTitle')
        const folder = await getShell().dialogs.showOpenDialog({
          title,
          kind: 'folder',
          parent: getMainWindow() ?? undefined,
        })
        return folder === null ? null : controller.start(folder)
      },
      finishMove: () => controller.start(locateModelsDir().dir),
      cancelMove: () => controller.cancel(),
      useDefault: () => controller.useDefault(),
    }),
  )
}
