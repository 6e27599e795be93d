/** The application's workers and those of the tests, for the unit tests. */
import { bundleWorkers } from './bundles.mjs'

await bundleWorkers(['src', 'cloud', 'test'], 'test-workers')
