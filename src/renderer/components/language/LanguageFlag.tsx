import { Globe } from 'lucide-react'
import { getLanguageCountryCode } from './labels'

/** Only the addresses are in the script; a picture is fetched when it is shown. */
const FLAG_ADDRESSES = import.meta.glob<string>(
  '../../../../node_modules/flag-icons/flags/4x3/{au,bg,br,cn,cz,de,dk,es,fi,fr,gb,gr,hr,hu,id,il,in,ir,it,jp,kr,my,nl,no,pl,pt,ro,ru,sa,se,si,sk,th,tr,ua,us,vn}.svg',
  { eager: true, import: 'default', query: '?no-inline' },
)

const FLAGS = new Map(
  Object.entries(FLAG_ADDRESSES).map(([path, address]) => [path.match(/(\w+)\.svg$/)?.[1], address]),
)

export function LanguageFlag({ countryCode }: { countryCode: string }) {
  const address = FLAGS.get(countryCode.toLowerCase())
  if (!address) return null
  return (
    <img
      src={address}
      alt=""
      aria-hidden
      loading="lazy"
      draggable={false}
      className="inline-block h-[0.84em] w-[1.125em] shrink-0 rounded-[2px] object-cover ring ring-tx/15"
    />
  )
}

/** The language's flag, or a globe. */
export function LanguageIcon({ value }: { value: string }) {
  const countryCode = getLanguageCountryCode(value)
  if (countryCode) return <LanguageFlag countryCode={countryCode} />
  return <Globe className="size-[1.125em] text-tx2" />
}
