/*
 * Starts the application; a rejected start fails this module's evaluation.
 */
import { runApplication } from '@main/app/run-application'

await runApplication()
