/*
 * Adds one staged meeting to each chosen collection in turn, and goes on after a failure.
 */
import type { desktop } from '@renderer/lib/desktop'
import type { StagingId } from '@shared/ids'

const FAILURE = '[file-local-meeting] could not file into a collection:'

/** Returns the collections that it could not be filed into. Never rejects. */
export async function fileLocalMeetingIntoCollections(
  localCollections: Pick<typeof desktop.localCollections, 'add'>,
  collectionIds: readonly string[] | undefined,
  stagingId: StagingId,
): Promise<string[]> {
  const notFiled: string[] = []
  // Drops empty ids and duplicates; without a list the set is empty.
  for (const id of new Set(collectionIds?.filter(Boolean))) {
    try {
      const reply = await localCollections.add(id, [stagingId])
      // A refusal is thrown so that it is logged and collected like a rejected call.
      if (!reply.ok) throw new Error(`${reply.code} ${reply.error}`)
    } catch (error) {
      console.warn(FAILURE, error)
      notFiled.push(id)
    }
  }
  return notFiled
}
