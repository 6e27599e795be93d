export { countedMainText, pluralLocaleOf } from './counted'
export { formatStartsIn } from './starts-in'
export { getMainStrings, getMainStringsLocale, mainText, onMainStringsChanged } from './table'
