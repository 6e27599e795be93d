/** What the cloud's AI costs the maker, for staff. */
import { commonWords, getT } from '@renderer/lib/i18n'
import type { Seconds } from '@shared/time/durations'

interface Price {
  input: number
  output: number
}

/** In US dollars per million tokens. */
const ANALYSIS_PRICE: Price = { input: 0.5, output: 3 }
const PRICES: Record<string, Price> = {
  'analysis-small': { input: 0.1, output: 0.4 },
  'analysis-large': { input: 3, output: 15 },
}

/** Speech recognition and the search for speakers, in US dollars per hour of sound. */
const SPEECH_PRICE_PER_HOUR = 0.17

interface LLMCost {
  inputCost: number
  outputCost: number
  totalCost: number
}

/** An unknown model counts as the one that writes the analyses. */
function llmPricePerMillion(model: string): Price {
  return PRICES[model] ?? ANALYSIS_PRICE
}

export function calculateLLMCost(
  model: string | null | undefined,
  inputTokens: number,
  outputTokens: number,
): LLMCost | null {
  if (!model) return null
  const { input, output } = llmPricePerMillion(model)
  const inputCost = (inputTokens / 1e6) * input
  const outputCost = (outputTokens / 1e6) * output
  return { inputCost, outputCost, totalCost: inputCost + outputCost }
}

export function speechCost(duration: Seconds): number {
  return (duration / 3600) * SPEECH_PRICE_PER_HOUR
}

export function formatCost(dollars: number): string {
  const digits = dollars < 0.01 ? 4 : 2
  return dollars.toLocaleString(getT(commonWords).locale, {
    style: 'currency',
    currency: 'USD',
    currencyDisplay: 'narrowSymbol',
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })
}
