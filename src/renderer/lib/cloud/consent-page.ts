import { desktop, launchValues } from '@renderer/lib/desktop'

/**
 * Shows the page on which a provider asks whether Quorvel may see a calendar or files. Resolves to whether a browser
 * opened. The service on this computer names a path of its own.
 */
export async function openConsentPage(authUrl: string): Promise<boolean> {
  const { success } = await desktop.auth.openOAuth(new URL(authUrl, launchValues.cloud.webUrl).href)
  return success
}
