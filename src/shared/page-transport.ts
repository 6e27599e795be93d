/** The code of the rejection for a request on a channel that nothing serves. */
export const NO_HANDLER = 'NO_HANDLER'

/**
 * A page's connection to the main process. The shell creates it before any page code runs and passes it to the
 * bridge script alone; it is never a global. Messages keep their order in both directions.
 */
export interface PageTransport {
  /** What the main process last gave to `setLaunchValues`, as of this page's load. */
  readonly launchValues: unknown
  /** Rejects with an error that has the handler's `message` and `code`. */
  request(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Sets the one receiver of all pushes. */
  receive(onPush: (channel: string, args: unknown[]) => void): void
  /** Keeps a `File` under a one-time name, which the main process can turn into its path. */
  nameFile(file: object): string
  /** The `File` that the main process gave to this page under that name, once. */
  takeFile(name: string): object | undefined
}
