/** For the names of saved files: the date in UTC, and the time as the clock on the wall shows it. */
export function exportStamp(moment: Date): { date: string; time: string } {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return {
    date: moment.toISOString().slice(0, 10),
    time: `${twoDigits(moment.getHours())}.${twoDigits(moment.getMinutes())}`,
  }
}
