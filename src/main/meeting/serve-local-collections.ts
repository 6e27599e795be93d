import { localCollections } from '@bridge/namespaces/local-collections'
import { id, stagingId } from '@bridge/schemas/common'
import { forUser } from '@main/database/for-user'
import { addLocalCollectionMembers } from '@main/database/local/collection-members'
import { okReply } from '@main/replies'
import { serve } from '@main/serve'
import * as z from 'zod'

export function serveLocalCollections(): void {
  serve(localCollections, {
    add: {
      args: [id, z.array(stagingId)],
      run: okReply(
        forUser((db, userId, collectionId, stagingIds) => ({
          changed: addLocalCollectionMembers(db, userId, collectionId, stagingIds),
        })),
        'QUERY_FAILED',
      ),
    },
  })
}
