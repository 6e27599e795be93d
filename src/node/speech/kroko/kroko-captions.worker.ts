/*
 * Answers the parent's requests with a streaming recogniser, whose native library is imported only
 * when a model is loaded.
 */
import { serveParent } from '@node/processes/worker-side'
import { krokoWorker } from './protocol'
import { krokoRecognizerConfig, runKrokoWorker } from './recognition'

serveParent(
  krokoWorker,
  runKrokoWorker(async (modelPaths, numThreads) => {
    const { default: sherpa } = await import('sherpa-onnx-node')
    return new sherpa.OnlineRecognizer(krokoRecognizerConfig(modelPaths, numThreads))
  }),
)
