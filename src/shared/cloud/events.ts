/** `POST /events` */
export interface ClientEvent {
  name: string
  properties?: Record<string, unknown>
}
