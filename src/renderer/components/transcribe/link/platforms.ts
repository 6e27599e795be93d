/**
 * Recognises the site behind a typed link and gives the name to show for it. The text is first
 * parsed into a web address, then its host is compared with the table of known sites, whose hosts
 * also serve the check of what the cloud may fetch.
 */
interface PlatformInfo {
  name: string
  hosts: string[]
}

export const SOCIAL_PLATFORMS: readonly PlatformInfo[] = [
  { name: 'YouTube', hosts: ['youtube.com', 'youtu.be'] },
  { name: 'Vimeo', hosts: ['vimeo.com'] },
  { name: 'Twitch', hosts: ['twitch.tv'] },
  { name: 'TikTok', hosts: ['tiktok.com'] },
  { name: 'Dailymotion', hosts: ['dailymotion.com'] },
  { name: 'SoundCloud', hosts: ['soundcloud.com'] },
  { name: 'Spotify', hosts: ['spotify.com'] },
  { name: 'Instagram', hosts: ['instagram.com'] },
  { name: 'Facebook', hosts: ['facebook.com', 'fb.watch'] },
  { name: 'X (Twitter)', hosts: ['x.com', 'twitter.com'] },
  { name: 'Reddit', hosts: ['reddit.com'] },
  { name: 'LinkedIn', hosts: ['linkedin.com'] },
  { name: 'Zoom', hosts: ['zoom.us'] },
  { name: 'Loom', hosts: ['loom.com'] },
  { name: 'Google Drive', hosts: ['drive.google.com'] },
  { name: 'Dropbox', hosts: ['dropbox.com'] },
]

/** The web address in what a person typed or pasted, with or without its scheme. */
export function parseLink(text: string): URL | null {
  const typed = text.trim()
  const hasScheme = /^[a-z]+:\/\//i.test(typed)
  const url = /\s/.test(typed) ? null : URL.parse(hasScheme ? typed : `https://${typed}`)
  const isWeb = url?.protocol === 'http:' || url?.protocol === 'https:'
  return isWeb && (hasScheme || url.hostname.includes('.')) ? url : null
}

/** The name of a known site, else the link's host. */
export function detectPlatform(text: string): string | null {
  const host = parseLink(text)?.hostname.replace(/^www\./, '')
  if (!host) return null
  // The added dot admits subdomains such as "m.youtube.com", but not "notyoutube.com".
  const isAt = (known: string) => host === known || host.endsWith(`.${known}`)
  return SOCIAL_PLATFORMS.find(({ hosts }) => hosts.some(isAt))?.name ?? host.replace(/\.[a-z]+$/, '')
}
