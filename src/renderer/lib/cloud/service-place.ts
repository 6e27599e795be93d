import { launchValues } from '@renderer/lib/desktop'

const THIS_COMPUTER = /^(localhost|127(\.\d+){3}|\[::1])$/

/** What the browser knows of the network then says nothing about the way to the service. */
export function isServiceOnThisComputer(): boolean {
  return THIS_COMPUTER.test(new URL(launchValues.cloud.apiUrl).hostname)
}
