import { CollectionDot } from '@renderer/components/page/CollectionChip'
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { liveCollections, sortCollections } from '@renderer/lib/collections/lists'
import { useCollections } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import type { Collection } from '@shared/cloud/collections'
import { RadioGroup as Radio } from 'radix-ui'
import { useEffect, useState } from 'react'
import { collectionsWords } from './words'

export interface TargetQuestion {
  title: string
  description?: string
  confirmText: string
  /** Rejects when it failed; the dialog then stays. */
  run(target: Collection): Promise<unknown>
}

interface TargetDialogProps {
  /** Null while nothing is asked. */
  question: TargetQuestion | null
  /** The collection that is left out. */
  from: Collection
  onClose(): void
}

/** Asks for another collection, to move, copy or merge into. */
export function TargetDialog({ question, from, onClose }: TargetDialogProps) {
  // The dialog keeps its words while it fades out.
  const [shown, setShown] = useState(question)
  if (question && question !== shown) setShown(question)
  return (
    <Dialog open={question !== null} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <DialogContent {...(!shown?.description && { 'aria-describedby': undefined })}>
        {shown && <Targets question={shown} from={from} onClose={onClose} />}
      </DialogContent>
    </Dialog>
  )
}

function Targets({ question, from, onClose }: TargetDialogProps & { question: TargetQuestion }) {
  const { t } = useT(collectionsWords)
  const { collections, isFetching, refetch } = useCollections()
  // Another computer may have made or merged some.
  useEffect(() => void refetch(), [refetch])
  const others = sortCollections(liveCollections(collections)).filter(({ id }) => id !== from.id)
  const [targetId, setTargetId] = useState('')
  const [hasFailed, setFailed] = useState(false)
  const target = others.find(({ id }) => id === targetId)

  const [run, isBusy] = useBusyAction(async () => {
    if (!target) return
    setFailed(false)
    try {
      await question.run(target)
      onClose()
    } catch (error) {
      console.warn('[collection]', error)
      setFailed(true)
    }
  })

  return (
    <>
      <DialogHeader>
        <DialogTitle>{question.title}</DialogTitle>
        {question.description && <DialogDescription>{question.description}</DialogDescription>}
      </DialogHeader>
      <Radio.Root
        value={targetId}
        onValueChange={setTargetId}
        aria-label={question.title}
        className="-mx-2 flex max-h-80 flex-col overflow-y-auto"
      >
        {others.map((collection) => (
          <Radio.Item
            key={collection.id}
            value={collection.id}
            className="flex min-h-10 items-center gap-3 rounded-row px-3 text-start hover:bg-hover aria-checked:bg-here"
          >
            <CollectionDot collection={collection} />
            <bdi className="truncate">{collection.name}</bdi>
          </Radio.Item>
        ))}
      </Radio.Root>
      {others.length === 0 && !isFetching && <p className="text-tx2">{t('v2CollectionsTargetNone')}</p>}
      {hasFailed && (
        <p role="alert" className="text-bad text-small">
          {t('v2CollectionsTargetFailed')}
        </p>
      )}
      <DialogFooter>
        <Button variant="main" disabled={!target} loading={isBusy} onClick={() => void run()}>
          {question.confirmText}
        </Button>
      </DialogFooter>
    </>
  )
}
