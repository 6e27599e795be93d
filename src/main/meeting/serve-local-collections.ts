/*
 * Answers the pages' calls on locally kept collection members. Each call passes its schemas, then
 * forUser supplies the database and the signed-in user, and okReply wraps the rows or the number
 * of changes, with QUERY_FAILED as the failure code.
 */
import { localCollections } from '@bridge/namespaces/local-collections'
import { id, stagingId, userId } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import {
  addLocalCollectionMembers,
  listLocalCollectionMembers,
  reconcileLocalCollectionMembers,
  removeLocalCollectionMembers,
} from '@main/database/local/collection-members'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import { refusal } from '@shared/results'
import * as z from 'zod'

const LISTING_REQUIRED = refusal('BAD_REQUEST', 'The collections, userId and listedAt are required')
const USER_CHANGED = refusal('USER_CHANGED', 'The collections are those of another user')

/**
 * A reconcile removes what the listing lacks, so the listing has to belong to whoever is signed in
 * when it arrives. An empty list fetched for one user would otherwise clear the members of the
 * next.
 */
export function serveLocalCollections(): void {
  serve(localCollections, {
    list: okReply(
      forUser((db, userId) => ({ rows: listLocalCollectionMembers(db, userId) })),
      'QUERY_FAILED',
    ),
    add: {
      args: [id, z.array(stagingId)],
      run: okReply(
        forUser((db, userId, ...members) => ({ changed: addLocalCollectionMembers(db, userId, ...members) })),
        'QUERY_FAILED',
      ),
    },
    remove: {
      args: [id, z.array(stagingId), z.boolean().optional()],
      run: okReply(
        forUser((db, userId, ...members) => ({ changed: removeLocalCollectionMembers(db, userId, ...members) })),
        'QUERY_FAILED',
      ),
    },
    reconcile: {
      args: [z.array(id), z.object({ userId, listedAt: z.number() })],
      run: okReply(
        forUser((db, userId, collectionIds, listing) =>
          listing.userId === userId
            ? { changed: reconcileLocalCollectionMembers(db, userId, collectionIds, listing.listedAt) }
            : USER_CHANGED,
        ),
        'QUERY_FAILED',
      ),
      // Answers a call whose arguments fail their schemas, such as a null listing.
      refuse: () => LISTING_REQUIRED,
    },
  })
}
