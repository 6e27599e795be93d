/** While the live page shows a meeting on this computer, toasts that are no risk to the recording stay away. */

let isQuiet = false

export function setLiveLocalMeetingQuiet(on: boolean): void {
  isQuiet = on
}

export function isLiveLocalMeetingQuiet(): boolean {
  return isQuiet
}
