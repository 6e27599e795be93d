const BRITISH_AND_IRISH_ZONES = ['Europe/London', 'Europe/Dublin']

/** "America" also holds all of Latin America, so the places of the United States and Canada are named one by one. */
const US_AND_CANADIAN_PLACES = [
  ...['New_York', 'Detroit', 'Indiana', 'Indianapolis', 'Kentucky', 'Louisville', 'Chicago', 'North_Dakota', 'Denver'],
  ...['Boise', 'Phoenix', 'Los_Angeles', 'Anchorage', 'Juneau', 'Honolulu', 'St_Johns', 'Halifax', 'Moncton'],
  ...['Toronto', 'Montreal', 'Winnipeg', 'Regina', 'Edmonton', 'Vancouver', 'Whitehorse'],
]

/** The variant of English that is likely spoken in an IANA time zone. */
export function detectLanguageFromTimezone(zone: string | null | undefined): 'en' | 'en_au' | 'en_uk' | 'en_us' {
  if (!zone) return 'en'
  const [area, place = ''] = zone.split('/')
  if (area === 'Australia') return 'en_au'
  if (BRITISH_AND_IRISH_ZONES.includes(zone)) return 'en_uk'
  return area === 'US' || area === 'Canada' || US_AND_CANADIAN_PLACES.includes(place) ? 'en_us' : 'en'
}
