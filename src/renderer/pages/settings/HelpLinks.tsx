import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { BookOpen, ChevronRight, LifeBuoy } from 'lucide-react'
import { Link } from 'react-router'
import { settingsWords } from './words'

const LINKS = [
  { to: '/help', label: 'settingsNavHelpCenter', icon: BookOpen },
  { to: '/support', label: 'settingsNavSupport', icon: LifeBuoy },
] as const

export function HelpLinks() {
  const { t } = useT(settingsWords)
  return (
    <Card as="div" className="p-2">
      {LINKS.map(({ to, label, icon: Icon }) => (
        <Link
          key={to}
          to={to}
          draggable={false}
          className="flex min-h-10 items-center gap-3 rounded-control px-4 font-label transition-colors hover:bg-hover"
        >
          <Icon className="text-tx2" />
          {t(label)}
          <ChevronRight className="ms-auto text-tx3 rtl:-scale-x-100" />
        </Link>
      ))}
    </Card>
  )
}
