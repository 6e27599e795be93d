/** The body of every refusal under `/api/v1`. `error` is the text to show, `code` the word to decide by. */
export interface ApiErrorBody {
  error: string
  code?: string
  message?: string
}
