/*
 * Registers the texts for figures on how a talk was shared between speakers under the `desktop`
 * group, with placeholders filled when a text is shown.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * With percent 40 and count 1, `txDiarShare` reads "40 % · 1 line"; count 3 gives "3 lines".
 */
export const speakerFigureWords = defineWords('desktop', {
  txDiarTitle: 'How the talking was shared',
  txDiarSpeakers: 'Speakers',
  txDiarAvgSegment: 'Average line',
  txDiarConfidence: 'Words recognised with confidence',
  txDiarChangesPerMin: 'Changes of speaker a minute',
  txDiarDistribution: 'Shares',
  txDiarShare: '{percent} % · {count, plural, one {# line} other {# lines}}',
  txDiarCopyLine: '{label}: {value}',
  txDiarSeconds: '{value} s',
  txDiarMinutesSeconds: '{minutes} min {seconds} s',
  txDiarHoursMinutes: '{hours, number} h {minutes} min',
  txDiarTimeline: 'Who spoke when',
  txDiarPlayFrom: '{name}, from {time}',
})
