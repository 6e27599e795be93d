export type CollectionColor = 'orange' | 'cyan' | 'violet' | 'emerald' | 'rose' | 'amber' | 'sky' | 'lime'

/** A collection is called a project on the wire. */
export interface Collection {
  id: string
  name: string
  slug: string
  color: CollectionColor
  kind: string
  brief: string | null
  aliases: string[]
  memberCount: number
  lastActivityAt: string | null
  archived_at: string | null
  deleted_at: string | null
}

/** As much of a collection as a recording's row shows. */
export type CollectionLabel = Pick<Collection, 'id' | 'name' | 'slug' | 'color'>

/** `GET /projects` and `GET /projects/trash` */
export interface CollectionsReply {
  projects: Collection[]
}
