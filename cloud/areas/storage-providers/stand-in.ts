/** Stands in for the storage of other companies: the files are those of a folder on this computer. */
import { mkdir, readdir, realpath, stat } from 'node:fs/promises'
import { extname, join, relative, sep } from 'node:path'
import { notFound } from '@cloud/http/refusal'
import type { StorageFile, StorageProviderId } from '@shared/cloud/storage-providers'

/**
 * The keys are lower case and carry their dot, which is the form that the lookup below produces.
 */
const TYPES: Record<string, string> = {
  '.aac': 'audio/aac',
  '.flac': 'audio/flac',
  '.m4a': 'audio/mp4',
  '.mp3': 'audio/mpeg',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.wav': 'audio/wav',
  '.avi': 'video/x-msvideo',
  '.mkv': 'video/x-matroska',
  '.mov': 'video/quicktime',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
}

export function contentTypeOf(name: string): string | undefined {
  // "Talk.MP3" is looked up as ".mp3". A name without an ending, or with one that is not listed,
  // gives undefined.
  return TYPES[extname(name).toLowerCase()]
}

export class StorageStandIn {
  constructor(private readonly dataDir: string) {}

  /** Made when it is missing, so that the person finds it. */
  async folderOf(userId: string, provider: StorageProviderId): Promise<string> {
    // Person and provider are both part of the path, so no two connections share a folder.
    const folder = join(this.dataDir, 'storage-providers', userId, provider)
    await mkdir(folder, { recursive: true })
    return folder
  }

  /** Folders first. Links are left out: they could lead anywhere. */
  async list(userId: string, provider: StorageProviderId, folderId?: string): Promise<StorageFile[]> {
    const root = await this.folderOf(userId, provider)
    // A subfolder passes the same check as a file. The top folder is asked for by leaving the id
    // out, since `pathOf` refuses the root itself.
    const folder = folderId ? await this.pathOf(userId, provider, folderId) : root
    // A folder that vanished, or an id that belongs to a file, ends as a 404.
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => Promise.reject(notFound('Folder')))
    const files = entries
      .filter((entry) => !entry.name.startsWith('.') && (entry.isFile() || entry.isDirectory()))
      .map(async (entry): Promise<StorageFile> => {
        const path = join(folder, entry.name)
        const file = { id: idOf(relative(root, path)), name: entry.name, isFolder: entry.isDirectory() }
        return file.isFolder ? file : { ...file, mimeType: contentTypeOf(entry.name), size: (await stat(path)).size }
      })
    // A folder counts as 1 and a file as 0, so names are compared only between two of the same
    // kind.
    return (await Promise.all(files)).sort(
      (a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name),
    )
  }

  /** Refuses whatever does not lie in the person's folder. */
  async pathOf(userId: string, provider: StorageProviderId, fileId: string): Promise<string> {
    // The root is resolved as well: if the data folder lay behind a link, a resolved file would
    // never begin with the unresolved root.
    const root = await realpath(await this.folderOf(userId, provider))
    const path = join(root, Buffer.from(fileId, 'base64url').toString())
    // A missing file becomes null and gets the same 404 as one that lies elsewhere.
    const real = await realpath(path).catch(() => null)
    // Compared after links and ".." are resolved. The separator matters: without it, "/data/ab"
    // would pass for the root "/data/a".
    if (!real?.startsWith(root + sep)) throw notFound('File')
    return real
  }
}

/**
 * In this alphabet a path has no slashes, so it fits into one segment of an address. `pathOf`
 * decodes it again.
 */
function idOf(path: string): string {
  return Buffer.from(path).toString('base64url')
}
