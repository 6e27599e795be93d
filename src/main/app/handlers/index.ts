import { serveApp } from './app'
import { serveSettings } from './settings'
import { type LaunchFacts, serveSystem } from './system'

export function startAppHandlers(facts: LaunchFacts): void {
  serveApp()
  serveSystem(facts)
  serveSettings()
}
