/** Node.js reads the system's time zone once, and its owner may have travelled since. Dates are then in the present one. */
export function followTimeZone(): void {
  // Any change of the variable has the zone read again. One that was set for this program stays.
  if (process.env.TZ === undefined) delete process.env.TZ
}
