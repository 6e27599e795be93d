import { shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { homeWords } from './words'

const WAY_CLASSES =
  'surface-2 flex flex-1 items-center gap-3.5 rounded-card px-4 py-3 text-start shadow-elev2 inset-ring inset-ring-edge-2 transition hover:inset-ring-line2 @4xl/page:gap-5 @4xl/page:px-5.5'

/** Three things that a newcomer can do at once. */
export function Ways() {
  const { t } = useT(homeWords)
  const open = useFramePanels((panels) => panels.open)
  return (
    <div className="flex flex-col gap-3">
      <Link to="/settings?section=appearance" draggable={false} className={WAY_CLASSES}>
        <Way title={t('homeLookTitle')} body={t('homeLookBody')}>
          <path d="M36 3H9a8 8 0 0 0-8 8v22a8 8 0 0 0 8 8h27z" className="fill-line2" />
          <rect x="1" y="3" width="70" height="38" rx="8" className="fill-none stroke-2 stroke-line2" />
          <path d="M12 19v6M19 14v16M26 17v10" className="stroke-tx2" />
          <path d="M46 17v10M53 14v16M60 19v6" className="stroke-acc2" />
        </Way>
      </Link>
      <button type="button" aria-haspopup="dialog" onClick={() => open('search')} className={WAY_CLASSES}>
        <Way title={t('homeSearchTitle')} body={t('homeSearchBody', { keys: shortcutLabel(SHORTCUTS.search) })}>
          <rect x="1" y="11" width="70" height="22" rx="11" className="fill-none stroke-2 stroke-line2" />
          <path d="M13 21v2M20 18.5v7M27 20v4" className="stroke-tx2" />
          <path d="M36 22h23" className="stroke-line2" />
        </Way>
      </button>
      <button type="button" aria-haspopup="dialog" onClick={() => open('help')} className={WAY_CLASSES}>
        <Way title={t('homeHelpTitle')} body={t('homeHelpBody')}>
          <path d="M2 8v9M2 28v9" className="stroke-tx2" />
          <path d="M13 8h48M13 17h30M13 28h38M13 37h54" className="stroke-line2" />
        </Way>
      </button>
    </div>
  )
}

/** `children` are the strokes of its drawing. */
function Way({ title, body, children }: { title: string; body: string; children: ReactNode }) {
  return (
    <>
      <svg
        aria-hidden
        viewBox="0 0 72 44"
        strokeWidth={4}
        strokeLinecap="round"
        className="w-14 shrink-0 @4xl/page:w-18 rtl:-scale-x-100"
      >
        {children}
      </svg>
      <span className="wrap-anywhere min-w-0 flex-1">
        <span className="block font-strong text-head">{title}</span>
        <span className="text-tx2">{body}</span>
      </span>
      <ChevronRight className="hidden text-tx3 @4xl/page:block rtl:-scale-x-100" />
    </>
  )
}
