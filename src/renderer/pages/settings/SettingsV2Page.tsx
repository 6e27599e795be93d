/*
 * Draws the settings page as a vertical list of tabs beside one open section, and keeps the choice
 * in the address instead of in state. Every render matches the `section` parameter against the
 * current sections; a click on a tab writes a new parameter, and the changed address then picks
 * the section. The dictionary joins the list only while word packs are available, so one link can
 * open different tabs. A link to `voice` leaves the page altogether.
 */
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { useTermPacks } from '@renderer/lib/vocabulary/term-packs'
import { peopleYouPathFrom } from '@renderer/lib/voice/you-path'
import { Tabs } from 'radix-ui'
import type { ComponentType } from 'react'
import { Navigate, useSearchParams } from 'react-router'
import { AboutSection } from './about/AboutSection'
import { AppearanceCard } from './appearance/AppearanceCard'
import { ConnectedSection } from './connected/ConnectedSection'
import { GeneralSection } from './general/GeneralSection'
import { LocalModeTab } from './local-mode/LocalModeTab'
import { LOCAL_MODE_SECTIONS } from './local-mode/pages'
import { NotificationsSection } from './notifications/NotificationsCard'
import { PrivacySection } from './privacy/PrivacySection'
import { RecordingSection } from './recording/RecordingSection'
import { ShortcutsSection } from './shortcuts/ShortcutsSection'
import { DictionaryTab } from './vocabulary/DictionaryTab'
import { VoiceTab } from './voice/VoiceTab'
import { settingsWords } from './words'

/**
 * One tab and what it opens. `id` is the value that Radix uses for the tab, while the address bar
 * shows `address` where there is one.
 */
type SettingsSection = {
  /** The value of `?section=` that opens it, unless it has an address of its own. */
  id: string
  /**
   * Takes the place of `id` when addresses are matched, so the plain `id` of such a section no
   * longer finds it.
   */
  address?: string
  /** Further values that links use for it. */
  aliases?: string[]
  name: MessageKey<typeof settingsWords>
  Content: ComponentType
}

/**
 * Has a name of its own because findSection also falls back to it when the parameter is missing or
 * unknown.
 */
const GENERAL: SettingsSection = { id: 'general', name: 'general', Content: GeneralSection }

const SETTINGS_SECTIONS: SettingsSection[] = [
  GENERAL,
  { id: 'recording', aliases: ['dictionary'], name: 'recording', Content: RecordingSection },
  { id: 'appearance', name: 'appearance', Content: AppearanceCard },
  {
    id: 'local',
    aliases: ['offline', 'overview', ...Object.values(LOCAL_MODE_SECTIONS)],
    name: 'localMode',
    Content: LocalModeTab,
  },
  // Old links to `voice` lead to the person's own voice.
  { id: 'voice', address: 'voices', name: 'voice', Content: VoiceTab },
  { id: 'connected', aliases: ['integrations'], name: 'connectedApps', Content: ConnectedSection },
  { id: 'notifications', name: 'notifications', Content: NotificationsSection },
  { id: 'privacy', name: 'privacy', Content: PrivacySection },
  { id: 'shortcuts', name: 'shortcuts', Content: ShortcutsSection },
  { id: 'about', name: 'about', Content: AboutSection },
]

/** Only where the service has word packs. Otherwise the dictionary is a card of Recording. */
const DICTIONARY: SettingsSection = { id: 'dictionary', name: 'dictionary', Content: DictionaryTab }

function useSections(): SettingsSection[] {
  const { available } = useTermPacks()
  // flatMap lets one entry become two, which puts the dictionary directly after Recording.
  return SETTINGS_SECTIONS.flatMap((section) =>
    available && section.id === 'recording' ? [section, DICTIONARY] : [section],
  )
}

function findSection(sections: SettingsSection[], parameter: string | null): SettingsSection {
  // Addresses are tried on all sections before any alias. With word packs, `dictionary` finds the
  // tab of that name; without them no address matches, and the alias leads to Recording.
  const byAddress = sections.find(({ id, address = id }) => address === parameter)
  return byAddress ?? sections.find(({ aliases }) => aliases?.some((name) => name === parameter)) ?? GENERAL
}

export default function SettingsV2Page() {
  const { t } = useT(settingsWords)
  const [query, setQuery] = useSearchParams()
  const sections = useSections()
  const section = findSection(sections, query.get('section'))

  function open(id: string) {
    // Tabs report an `id`, which has to become an address first: `voice` turns into `voices`.
    // Writing `voice` itself would set off the redirect below.
    const address = sections.find((each) => each.id === id)?.address ?? id
    // Other parameters are carried over. Replacing the history entry keeps Back from stepping
    // through every tab that was opened.
    setQuery({ ...Object.fromEntries(query), section: address }, { replace: true })
  }

  // Stands after the hooks, so that they run in the same order on every render. `replace` keeps
  // the old link out of the history, where Back would only redirect again.
  if (query.get('section') === 'voice') return <Navigate replace to={peopleYouPathFrom(query)} />

  return (
    <PageTemplate title={t('title')}>
      <div data-tab={section.id} className="@container scroll-mt-1">
        <Tabs.Root
          orientation="vertical"
          value={section.id}
          onValueChange={open}
          className="flex @max-xl:flex-col @xl:items-start @4xl:gap-7 gap-4"
        >
          <Tabs.List
            aria-label={t('sections')}
            className="@xl:sticky top-0 -ms-2.5 flex @4xl:min-w-51.5 min-w-39.5 @xl:max-w-1/3 shrink-0 @xl:flex-col @max-xl:flex-wrap gap-px"
          >
            {sections.map(({ id, name }) => (
              <Tabs.Trigger
                key={id}
                value={id}
                data-settings-tab={id}
                className="wrap-anywhere min-h-8 rounded-control px-2.5 py-1.5 text-start text-tx2 transition-colors hover:bg-hover aria-selected:bg-here aria-selected:font-label aria-selected:text-tx"
              >
                {t(name)}
              </Tabs.Trigger>
            ))}
          </Tabs.List>
          <Tabs.Content
            key={section.id}
            ref={scrollToTop}
            value={section.id}
            tabIndex={-1}
            className="flex min-w-0 max-w-225 flex-1 flex-col gap-4 rounded-card has-data-[settings-columns=two]:max-w-none"
          >
            <section.Content />
          </Tabs.Content>
        </Tabs.Root>
      </div>
    </PageTemplate>
  )
}

/** For a section that opens, however far down the last one was read. */
function scrollToTop(section: HTMLElement | null): void {
  // React passes null when a section goes away, hence the optional calls. The content is keyed by
  // section and this function keeps its identity, so it runs when a section mounts and not on each
  // redraw.
  section?.closest('[data-tab]')?.scrollIntoView()
}
