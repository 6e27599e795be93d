import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { Link } from 'react-router'
import { homeWords } from './words'

const COMING = [
  { ...PLACES.calendar, line: 'comingCalendarTitle' },
  { ...PLACES.collections, line: 'comingCollectionsTitle' },
] as const

/** What later versions bring, each with the way to the page that will hold it. */
export function OnItsWay() {
  const { t } = useT(homeWords)
  return (
    <Card className="col-span-full">
      <h2 className="mb-2 font-strong text-head">{t('homeComing')}</h2>
      <ul className="-mx-2 -mb-1.5 grid @xl/page:grid-cols-[repeat(auto-fit,minmax(13rem,1fr))] gap-x-4">
        {COMING.map(({ href, label, line, icon: Icon }) => (
          <li key={href}>
            <Link
              to={href}
              draggable={false}
              className="flex h-full gap-3 rounded-control p-2 transition-colors hover:bg-hover"
            >
              <Icon className="mt-0.5 text-tx3" />
              <span className="wrap-anywhere">
                <span className="block font-label">{t(label)}</span>
                <span className="block text-small text-tx2">{t(line)}</span>
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </Card>
  )
}
