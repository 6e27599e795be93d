/** What was copied out of a damaged database. */
export interface SalvageReport {
  source: string
  schemaReadable: boolean
  rowsCopied: number
  tables: { table: string; copied: number; readError?: string }[]
  error?: string
}

export function hasFoundAll({ schemaReadable, error, tables }: SalvageReport): boolean {
  return schemaReadable && !error && tables.every(({ readError }) => !readError)
}
