/** `GET /settings/public/:key`: whether the switch is on for the caller. */
export interface PublicSettingReply {
  key: string
  value: boolean
}
