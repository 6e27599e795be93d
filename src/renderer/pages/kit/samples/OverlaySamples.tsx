import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '@renderer/components/ui/Collapsible'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import {
  Sheet,
  SheetContent,
  SheetDescription,
  SheetHeader,
  SheetTitle,
  SheetTrigger,
} from '@renderer/components/ui/Sheet'
import { Tabs, TabsContent, TabsList, TabsTrigger } from '@renderer/components/ui/Tabs'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import { SECOND } from '@shared/time/durations'
import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { kitPageWords } from '../words'
import { MenuSample } from './MenuSample'
import { Sample } from './Sample'

/** What opens, over the page or in its place. */
export function OverlaySamples() {
  const { t, number } = useT(kitPageWords)
  return (
    <>
      <Sample caption="overlays">
        <MenuSample />
        <Tooltip>
          <TooltipTrigger asChild>
            <Button>{t('tooltip')}</Button>
          </TooltipTrigger>
          <TooltipContent>{t('thisComputerReason')}</TooltipContent>
        </Tooltip>
        <Popover>
          <PopoverTrigger asChild>
            <Button>{t('popover')}</Button>
          </PopoverTrigger>
          <PopoverContent aria-label={t('popover')}>{t('cloudReason')}</PopoverContent>
        </Popover>
        <DialogSample />
        <QuestionSample />
        <Sheet>
          <SheetTrigger asChild>
            <Button>{t('sheet')}</Button>
          </SheetTrigger>
          <SheetContent>
            <SheetHeader>
              <SheetTitle>{t('howItFelt')}</SheetTitle>
              <SheetDescription>{t('howItFeltText')}</SheetDescription>
            </SheetHeader>
          </SheetContent>
        </Sheet>
      </Sample>
      <Sample caption="tabs" stacked>
        <Tabs defaultValue="summary">
          <TabsList className="mb-3 border-b">
            <TabsTrigger value="summary">{t('summary')}</TabsTrigger>
            <TabsTrigger value="transcript">
              {t('transcript')}
              <Badge variant="secondary">{number(2)}</Badge>
            </TabsTrigger>
            <TabsTrigger value="chat" disabled>
              {t('chat')}
            </TabsTrigger>
          </TabsList>
          <TabsContent value="summary" className="text-tx2">
            {t('howItFeltText')}
          </TabsContent>
          <TabsContent value="transcript" className="text-tx2">
            {t('speakersLater')}
          </TabsContent>
        </Tabs>
      </Sample>
      <Sample caption="folding" stacked>
        <Collapsible defaultOpen>
          <CollapsibleTrigger className="group flex h-7 items-center gap-2 rounded-mark font-label">
            <ChevronRight className="size-3.5 text-tx3 transition-transform group-aria-expanded:rotate-90 rtl:not-group-aria-expanded:rotate-180" />
            {t('howItFelt')}
          </CollapsibleTrigger>
          <CollapsibleContent className="ps-5.5 text-tx2">{t('howItFeltText')}</CollapsibleContent>
        </Collapsible>
      </Sample>
    </>
  )
}

function DialogSample() {
  const { t } = useT(kitPageWords)
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button>{t('dialog')}</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('shareTitle', { title: t('recordingTitle') })}</DialogTitle>
          <DialogDescription>{t('shareText')}</DialogDescription>
        </DialogHeader>
        <Input aria-label={t('name')} placeholder={t('name')} />
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="main">{t('share')}</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

function QuestionSample() {
  const { t } = useT(kitPageWords)
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setOpen(true)}>{t('question')}</Button>
      <ConfirmDialog
        open={isOpen}
        onOpenChange={setOpen}
        variant="destructive"
        title={t('discardTitle')}
        description={t('discardText', { minutes: 42 })}
        cancelText={t('keep')}
        confirmText={t('discard')}
        onConfirm={() => new Promise((resolve) => setTimeout(resolve, SECOND))}
      />
    </>
  )
}
