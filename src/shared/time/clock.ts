import { type Milliseconds, SECOND, type Seconds } from './durations'

/** "1:05", and from one hour on "1:02:05". A negative or invalid time counts as 0. */
export function clockText(time: Seconds): string {
  const whole = Number.isFinite(time) ? Math.max(0, Math.floor(time)) : 0
  const [hours, minutes, seconds] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
  return hours > 0 ? `${hours}:${twoDigits(minutes)}:${twoDigits(seconds)}` : `${minutes}:${twoDigits(seconds)}`
}

/** "01:05", and from one hour on "1:02:05". */
export function fullClock(time: Seconds): string {
  return clockText(time).padStart('00:00'.length, '0')
}

/** How notes refer to a moment of the recording: "[~01:05]", "[~1:02:05]". */
export function momentStamp(time: Milliseconds): string {
  return `[~${fullClock(time / SECOND)}]`
}

/** "00:01:05", for text that is copied elsewhere. */
export function longClock(time: Seconds): string {
  return clockText(time).padStart('00:00:00'.length, '00:00:00')
}

/** "0:01:05": always with hours, so that a model can't take minutes for them. */
export function hourClock(time: Seconds): string {
  return clockText(time).padStart('0:00:00'.length, '0:00:00')
}

/** "1:05", and also after an hour in minutes: "62:05". */
export function minuteClock(time: Seconds): string {
  const whole = Number.isFinite(time) ? Math.max(0, Math.floor(time)) : 0
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
