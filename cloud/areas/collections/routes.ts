import { userRouter } from '@cloud/areas/account/user-router'
import type { CollectionsReply } from '@shared/cloud/collections'
import { listCollections } from './collections'

export const collectionRoutes = userRouter()
  .get('/projects', (c) =>
    c.json<CollectionsReply>({ projects: listCollections(c.var.store, c.var.user.id, { isTrashed: false }) }),
  )

  .get('/projects/trash', (c) =>
    c.json<CollectionsReply>({ projects: listCollections(c.var.store, c.var.user.id, { isTrashed: true }) }),
  )
