import { request } from '../operations'

export interface Blueprint {
  id: string
  user_id: string | null
  name: string
  emoji: string | null
  category: string
  meeting_context: string
  sections_json: { heading: string; description: string }[]
  is_builtin: boolean
  is_public: boolean
  usage_count: number
  cached_at: number
  updated_at: number
}

export const blueprints = {
  getCached: request<() => Blueprint[]>('blueprints:get-cached'),
  updateCache: request<(blueprints: Blueprint[]) => void>('blueprints:update-cache'),
}
