/** With a key, another program reads the person's recordings. */
export interface ApiKey {
  id: string
  name: string
  createdAt: string
  lastUsedAt: string | null
}

/** `GET /api-keys` */
export interface ApiKeysReply {
  keys: ApiKey[]
}

/** `POST /api-keys` with `{ name }`. The key itself is told this once. */
export interface NewApiKeyReply {
  key: ApiKey
  plainKey: string
}

export const API_KEY_NAME_MAX = 100

/** On the API origin: what AI apps connect to, with a key. */
export const MCP_PATH = '/mcp'
