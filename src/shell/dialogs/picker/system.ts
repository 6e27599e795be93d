/*
 * Looks for a dialog of the system, on Linux through the portal before any program, where null is
 * a cancel and ends the search but undefined moves it on.
 */
import type { DialogHost } from '..'
import { askPortal } from './portal'
import { askProgram } from './programs'
import type { PickerAnswer, PickerRequest } from './request'

export async function askSystem(
  { app, supervisor, environment }: DialogHost,
  request: PickerRequest,
): Promise<PickerAnswer> {
  if (supervisor.isHeadless) return undefined
  const answer = app.platform === 'linux' ? await askPortal(request, environment) : undefined
  return answer === undefined ? askProgram(request, app.platform, environment) : answer
}
