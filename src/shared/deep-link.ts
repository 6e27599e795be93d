export const DEEP_LINK_SCHEME = 'quorvel'

export function isDeepLink(argument: string): boolean {
  return argument.startsWith(`${DEEP_LINK_SCHEME}://`)
}
