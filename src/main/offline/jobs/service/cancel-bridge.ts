import type { TranscriptionProgressEvent, TranscriptionResult } from '@bridge/namespaces/offline/transcribe'
import { cancelledError } from '@shared/errors'
import type { OfflineTranscriptionService, TranscriptionRequest } from './transcription-service'

/** Waits until the service is free, then makes one call that `signal` can cancel. The service is idle when it settles. */
export async function runTranscribeWithCancelBridge(
  service: OfflineTranscriptionService,
  signal: AbortSignal,
  request: TranscriptionRequest,
  onProgress: (event: TranscriptionProgressEvent) => void,
): Promise<TranscriptionResult> {
  while (service.isBusy && !signal.aborted) await service.whenCallEnded()
  if (signal.aborted) throw cancelledError()
  const cancel = () => service.cancelActive()
  const stopForwarding = service.on('progress', onProgress)
  signal.addEventListener('abort', cancel)
  try {
    return await service.transcribe(request)
  } finally {
    signal.removeEventListener('abort', cancel)
    stopForwarding()
  }
}
