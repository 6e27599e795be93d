import { planned, push } from '../../operations'

export const offlineModelsFolder = {
  describe: planned.request('offline:models-folder:describe'),
  chooseAndMove: planned.request('offline:models-folder:choose-and-move'),
  cancelMove: planned.request('offline:models-folder:cancel-move'),
  useDefault: planned.request('offline:models-folder:use-default'),
  onProgress: push.disposer('offline:models-folder:progress'),
  onDone: push.disposer('offline:models-folder:done'),
}
