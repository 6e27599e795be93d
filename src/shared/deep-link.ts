export const DEEP_LINK_SCHEME = 'quorvel'

/** Opens the library, from an e-mail about a recording. */
export const RECORDINGS_LINK = `${DEEP_LINK_SCHEME}://recordings`

export function isDeepLink(argument: string): boolean {
  return argument.startsWith(`${DEEP_LINK_SCHEME}://`)
}
