import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { Working } from '../Working'
import { readerWords } from '../words'
import type { Voice } from './voices'

export function WhoSpoke({ voices, isPending }: { voices: Map<string, Voice>; isPending: boolean }) {
  const { t, locale } = useT(readerWords)
  if (voices.size === 0 && !isPending) return null
  const percent = new Intl.NumberFormat(locale, { style: 'percent' })

  return (
    <section aria-label={t('readerWhoSpoke')} className="flex flex-col gap-3">
      <h2 className="font-strong">{t('readerWhoSpoke')}</h2>
      {isPending ? (
        <Working>{t('readerSpeakersPending')}</Working>
      ) : (
        <>
          <div aria-hidden className="flex h-1.5 gap-0.5">
            {[...voices].map(([label, { colour, share }]) => (
              <span key={label} className={cn('min-w-1.5 rounded-round bg-current', colour)} style={{ flex: share }} />
            ))}
          </div>
          <ul className="flex flex-col gap-2.5">
            {[...voices].map(([label, { name, initial, colour, share }]) => (
              <li key={label} className="flex items-center gap-2.5">
                <span
                  aria-hidden
                  className={cn(
                    'grid size-7 shrink-0 place-items-center rounded-round bg-current/14 font-strong text-note',
                    colour,
                  )}
                >
                  {initial}
                </span>
                <bdi className="wrap-anywhere min-w-0">{name}</bdi>
                <span className="ms-auto text-tx3 tabular-nums">{percent.format(share)}</span>
              </li>
            ))}
          </ul>
        </>
      )}
    </section>
  )
}
