/** The process in which the language model runs. */
import { createLogger } from '@node/log'
import { serveParent } from '@node/processes/worker-side'
import { llmWorker } from '../protocol'
import { ModelHost } from './model-host'

/** The parent takes Node's usual code 1 during a load for a lack of memory. */
const INTERNAL_ERROR_EXIT_CODE = 70

process.on('uncaughtException', (error) => {
  createLogger('llm-worker').error('uncaught error:', error)
  process.exit(INTERNAL_ERROR_EXIT_CODE)
})

const host = new ModelHost()
serveParent(llmWorker, (request, post) => host.handle(request, post))
