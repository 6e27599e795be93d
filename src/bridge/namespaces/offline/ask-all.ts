import type { AskPassage } from '@shared/ask/choose'
import type { IpcResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/ask-all'

/** How many recordings a question is answered from. */
export interface SearchedRecordings {
  /** Only on this computer. */
  local: number
  /** In the account, with their words loaded on this computer. */
  cloudCached: number
  unreadable: number
}

export interface AskAnswer {
  /** The words of the question that were looked up. */
  terms: string[]
  /** Best first, as many as the model has room for. */
  passages: AskPassage[]
  matchedRecordings: number
  searched: SearchedRecordings
  budgetTokens: number
}

/** Finds what the recordings on this computer say to a question. Nothing of it leaves the computer. */
export const offlineAskAll = {
  status: request<() => IpcResult<SearchedRecordings>>('offline:ask-all:status'),
  search: request<(request: z.infer<typeof schemas.askRequest>) => IpcResult<AskAnswer>>('offline:ask-all:search'),
}
