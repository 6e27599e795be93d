export interface MoneyOptions {
  /** Shows the cents of a round amount too. */
  exact?: boolean
}

export function formatMoney(
  locale: string,
  cents: number,
  currency = 'usd',
  { exact = false }: MoneyOptions = {},
): string {
  const decimals = !exact && cents % 100 === 0 ? 0 : 2
  try {
    return new Intl.NumberFormat(locale, {
      style: 'currency',
      currency: currency.toUpperCase(),
      minimumFractionDigits: decimals,
      maximumFractionDigits: 2,
    }).format(cents / 100)
  } catch {
    return `$${(cents / 100).toFixed(decimals)}`
  }
}
