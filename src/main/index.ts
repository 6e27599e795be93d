import { runApplication } from './app/run-application'

await runApplication()
