import { serveParent } from '@node/processes/worker-side'
import { loadModels, runLiveSpeakerWorker } from './listening'
import { liveSpeakersWorker } from './protocol'

serveParent(liveSpeakersWorker, runLiveSpeakerWorker(loadModels))
