import {
  AudioLines,
  Calendar,
  Download,
  House,
  Inbox,
  Laptop,
  Layers,
  LifeBuoy,
  MessageCircle,
  Mic,
  Settings,
  Sparkles,
  Upload,
  UserRound,
  Users,
} from 'lucide-react'

/** The places of the application, as sidebar, search, shortcuts and help name them. `label` is a key of `placeWords`. */
export const PLACES = {
  home: { href: '/', label: 'v2ShellHome', icon: House },
  calendar: { href: '/calendar', label: 'v2ShellCalendar', icon: Calendar },
  ask: { href: '/ask', label: 'v2ShellAsk', icon: MessageCircle },
  all: { href: '/transcripts', label: 'v2ShellAllRecordings', icon: AudioLines },
  meetings: { href: '/transcripts?in=meetings', label: 'v2ShellMeetings', icon: Users },
  imports: { href: '/transcripts?in=imports', label: 'v2ShellImports', icon: Download },
  local: { href: '/transcripts?in=local', label: 'v2ShellOnThisComputer', icon: Laptop },
  people: { href: '/people', label: 'v2ShellPeople', icon: UserRound },
  suggestions: { href: '/transcripts?in=suggestions', label: 'v2ShellSuggestions', icon: Sparkles },
  shared: { href: '/transcripts?in=shared', label: 'v2ShellShared', icon: Inbox },
  collections: { href: '/collections', label: 'v2ShellCollections', icon: Layers },
  record: { href: '/record', label: 'sidebarRecord', icon: Mic },
  upload: { href: '/upload', label: 'sidebarTranscribe', icon: Upload },
  recover: { href: '/recover', label: 'sidebarRecover', icon: LifeBuoy },
  settings: { href: '/settings', label: 'v2ShellSettings', icon: Settings },
} as const

export type PlaceId = keyof typeof PLACES
