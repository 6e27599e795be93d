/*
 * Holds the English wording of progress lines, token rates and sizes, which the formatters look up
 * by key.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Sizes and hours are grouped by the `number` format. The token rate has none, because it arrives
 * as text already formatted for the locale.
 */
export const progressWords = defineWords('desktop', {
  activityStagePercent: '{label} {percent}%',
  activityTokenRate: '{rate}/sec',
  activityTxEtaUnderMinute: 'less than a minute left',
  activityTxEtaMinutes: 'about {minutes} min left',
  activityTxEtaHours: 'about {hours, number} h left',
  activityTxEtaHoursMinutes: 'about {hours, number} h {minutes} min left',
  activityNoProgressSeconds: 'no progress for {seconds} s',
  activityNoProgressMinutes: 'no progress for {minutes} min',

  sizeBytes: '{size, number} B',
  sizeKb: '{size, number} KB',
  sizeMb: '{size, number} MB',
  sizeGb: '{size, number} GB',
})
