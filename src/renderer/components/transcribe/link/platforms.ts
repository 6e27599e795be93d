import { Clapperboard, Cloud, Headphones, Link, type LucideIcon, MessagesSquare, Video } from 'lucide-react'

interface PlatformInfo {
  name: string
  icon: LucideIcon
  hosts: string[]
}

export const SOCIAL_PLATFORMS: readonly PlatformInfo[] = [
  { name: 'YouTube', icon: Clapperboard, hosts: ['youtube.com', 'youtu.be'] },
  { name: 'Vimeo', icon: Clapperboard, hosts: ['vimeo.com'] },
  { name: 'Twitch', icon: Clapperboard, hosts: ['twitch.tv'] },
  { name: 'TikTok', icon: Clapperboard, hosts: ['tiktok.com'] },
  { name: 'Dailymotion', icon: Clapperboard, hosts: ['dailymotion.com'] },
  { name: 'SoundCloud', icon: Headphones, hosts: ['soundcloud.com'] },
  { name: 'Spotify', icon: Headphones, hosts: ['spotify.com'] },
  { name: 'Instagram', icon: MessagesSquare, hosts: ['instagram.com'] },
  { name: 'Facebook', icon: MessagesSquare, hosts: ['facebook.com', 'fb.watch'] },
  { name: 'X (Twitter)', icon: MessagesSquare, hosts: ['x.com', 'twitter.com'] },
  { name: 'Reddit', icon: MessagesSquare, hosts: ['reddit.com'] },
  { name: 'LinkedIn', icon: MessagesSquare, hosts: ['linkedin.com'] },
  { name: 'Zoom', icon: Video, hosts: ['zoom.us'] },
  { name: 'Loom', icon: Video, hosts: ['loom.com'] },
  { name: 'Google Drive', icon: Cloud, hosts: ['drive.google.com'] },
  { name: 'Dropbox', icon: Cloud, hosts: ['dropbox.com'] },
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
  const isAt = (known: string) => host === known || host.endsWith(`.${known}`)
  return SOCIAL_PLATFORMS.find(({ hosts }) => hosts.some(isAt))?.name ?? host.replace(/\.[a-z]+$/, '')
}

export function getUrlIcon(platform: string | null): LucideIcon {
  return SOCIAL_PLATFORMS.find(({ name }) => name === platform)?.icon ?? Link
}
