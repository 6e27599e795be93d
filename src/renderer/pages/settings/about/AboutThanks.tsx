/*
 * Draws the thanks card from a fixed list, followed by one entry written out by hand and a closing
 * line to everyone. Names stay as they are in the list, while the reasons are looked up as
 * translated messages.
 */
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { StreamingCredit } from '../models/StreamingCredit'
import { SettingsCard } from '../SettingsCard'
import { aboutThanksWords } from './words'

/**
 * The link goes on the organisation if there is one, otherwise on the name.
 */
interface Thanked {
  /** As they write it, in every language. */
  name: string
  /** Whom a person stands for. */
  organisation?: string
  href: string
  /**
   * Tied to the keys of the word list, so a reason without a message does not compile.
   */
  reason: keyof typeof aboutThanksWords.messages
}

/**
 * `name` is also the React key, so it has to be unique.
 */
const THANKED: Thanked[] = [
  { name: 'Georgi Gerganov', organisation: 'ggml', href: 'https://ggml.ai', reason: 'aboutThanksGgml' },
  { name: 'k2-fsa', href: 'https://github.com/k2-fsa/sherpa-onnx', reason: 'aboutThanksSherpa' },
  { name: 'FFmpeg', href: 'https://ffmpeg.org', reason: 'aboutThanksFfmpeg' },
]

/** The people whose work this application stands on. */
export function AboutThanks() {
  // For a person with an organisation, the message holds a slot that withNodes fills with the
  // link. The translation can therefore decide where the organisation stands in the sentence.
  const { t } = useT(aboutThanksWords)
  return (
    <SettingsCard title={t('aboutThanksTitle')}>
      <ul className="flex flex-col gap-3">
        {THANKED.map(({ name, organisation, href, reason }) => (
          <li key={name}>
            <p className="font-label">
              {organisation ? (
                withNodes(t('aboutThanksOrg', { name, organisation: slot('organisation') }), {
                  organisation: <OutsideLink href={href}>{organisation}</OutsideLink>,
                })
              ) : (
                <OutsideLink href={href}>{name}</OutsideLink>
              )}
            </p>
            <p className="text-pretty text-small text-tx2">{t(reason)}</p>
          </li>
        ))}
        <li>
          <p className="font-label">{t('aboutThanksKrokoTeam')}</p>
          <p className="text-pretty text-small text-tx2">{t('aboutThanksKroko')}</p>
          <StreamingCredit />
        </li>
      </ul>
      <p className="text-pretty text-tx2">{t('aboutThanksEveryone')}</p>
    </SettingsCard>
  )
}

/**
 * Opens a new window; `noreferrer` withholds both the referring address and access to the opener.
 */
function OutsideLink({ href, children }: { href: string; children: string }) {
  return (
    <a
      href={href}
      target="_blank"
      rel="noreferrer"
      className="rounded-mark text-acctx underline-offset-3 hover:underline"
    >
      <bdi>{children}</bdi>
    </a>
  )
}
