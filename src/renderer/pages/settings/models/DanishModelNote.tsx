import { useT } from '@renderer/lib/i18n'
import { modelWords } from './words'

const LINKS = [
  { href: 'https://www.apache.org/licenses/LICENSE-2.0', label: 'v2LocalDanishModelLicenceLink' },
  { href: 'https://huggingface.co/FORNstudio/eckermann', label: 'v2LocalDanishModelCredit' },
] as const

export function DanishModelNote() {
  const { t } = useT(modelWords)
  return (
    <>
      {t('v2LocalDanishModelHint')} {t('v2LocalDanishModelLicence')}
      <span className="flex flex-wrap gap-x-4">
        {LINKS.map(({ href, label }) => (
          <a
            key={href}
            href={href}
            target="_blank"
            rel="noreferrer"
            className="rounded-mark text-acctx underline-offset-3 hover:underline"
          >
            {t(label)}
          </a>
        ))}
      </span>
    </>
  )
}
