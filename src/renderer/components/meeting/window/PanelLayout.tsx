import { notesSideBySide, transcriptPanelCollapsed } from '@renderer/components/notes/split/layout'
import { NotesSplit } from '@renderer/components/notes/split/NotesSplit'
import { Card } from '@renderer/components/ui/Card'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { useT } from '@renderer/lib/i18n'
import { ChevronDown, ChevronUp } from 'lucide-react'
import { useState } from 'react'
import type { LiveBodySlots } from '../live/MeetingLive'
import { windowWords } from './words'

const TABS = ['transcript', 'ask'] as const
type PanelTab = (typeof TABS)[number]

export function usePanelTabs() {
  const [state, setState] = useState<{ active: PanelTab; isCollapsed: boolean }>({
    active: 'transcript',
    isCollapsed: false,
  })
  return {
    ...state,
    show: (active: PanelTab) => setState({ active, isCollapsed: false }),
    toggle: () => setState({ ...state, isCollapsed: !state.isCollapsed }),
  }
}

/** The notes panel: the notes come first, with transcript and Ask below or beside them. */
export function PanelLayout({ tabs, ...slots }: LiveBodySlots & { tabs: ReturnType<typeof usePanelTabs> }) {
  const { t } = useT(windowWords)
  const { ref, width } = useOwnWidth()
  const sideBySide = notesSideBySide(width)
  const isCollapsed = transcriptPanelCollapsed(tabs.isCollapsed, sideBySide)

  const transcriptAndAsk = (
    <Tabs
      value={tabs.active}
      onValueChange={(tab) => tabs.show(tab as PanelTab)}
      className="flex min-h-0 flex-1 flex-col"
    >
      <div className="flex items-center justify-between">
        <TabsList>
          {TABS.map((tab) => (
            <TabsTrigger key={tab} value={tab} onClick={() => tabs.show(tab)}>
              {t(tab === 'ask' ? 'meetingAppTabAsk' : 'meetingAppTabTranscript')}
            </TabsTrigger>
          ))}
        </TabsList>
        {!sideBySide && (
          <IconButton
            size="sm"
            label={t(isCollapsed ? 'meetingAppExpandPanel' : 'meetingAppCollapsePanel')}
            onClick={tabs.toggle}
          >
            {isCollapsed ? <ChevronUp /> : <ChevronDown />}
          </IconButton>
        )}
      </div>
      {/* Both stay mounted, so that an answer goes on while the transcript is read. */}
      {TABS.map((tab) => (
        <TabsContent
          key={tab}
          value={tab}
          forceMount
          tabIndex={-1}
          className={cn('min-h-0 flex-1 flex-col pt-2', tab === tabs.active && !isCollapsed ? 'flex' : 'hidden')}
        >
          {slots[tab]}
        </TabsContent>
      ))}
    </Tabs>
  )

  const notes = (
    <Card className="flex min-h-0 flex-1 flex-col p-0">
      <div className="flex h-11 shrink-0 items-center gap-1 ps-5.5 pe-3 pt-1">
        <h2 className="me-auto pe-3 font-label">{t('meetingAppNotes')}</h2>
        {slots.notesTools}
      </div>
      {slots.notes}
    </Card>
  )

  return (
    <div ref={ref} className="flex min-h-0 flex-1 flex-col">
      <NotesSplit
        className="flex-1"
        sideBySide={sideBySide}
        collapsed={isCollapsed}
        storageKey="meeting-notes-split"
        top={notes}
        bottom={transcriptAndAsk}
      />
    </div>
  )
}
