import { APP_EMAIL_REDIRECT } from '@shared/cloud/sign-in'
import type { Grant } from './grants'

const LOOPBACK_CALLBACK = /^http:\/\/(127\.0\.0\.1|localhost)(:\d+)?\/auth\/callback$/

/**
 * The address to hand tokens to, when it is one of the application's two callbacks.
 * Its query stays: it carries the value by which the application recognises the attempt that it started.
 */
export function parseCallback(address: string | undefined): URL | undefined {
  if (!address || !URL.canParse(address)) return undefined
  const callback = new URL(address)
  callback.hash = ''
  const [place = ''] = callback.href.split('?')
  return place === APP_EMAIL_REDIRECT || LOOPBACK_CALLBACK.test(place) ? callback : undefined
}

export function callbackFieldsOf({
  access_token,
  refresh_token,
  expires_in,
  token_type,
}: Grant): Record<string, string> {
  return { access_token, refresh_token, expires_in: String(expires_in), token_type }
}
