import { oneWay } from '../operations'

export const mainStrings = {
  publish: oneWay<(words: { locale: string; strings: Record<string, string> }) => void>('main-strings:publish'),
}
