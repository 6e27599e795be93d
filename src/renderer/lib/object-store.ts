type Upgrade = (database: IDBDatabase, upgrade: IDBTransaction) => void

/** One store of an IndexedDB database, opened when first used. A write that has resolved is on the disk. */
export class ObjectStore {
  private opening: Promise<IDBDatabase> | null = null

  constructor(
    private readonly databaseName: string,
    private readonly storeName: string,
    private readonly version: number,
    private readonly upgrade: Upgrade,
  ) {}

  /** False before the first use, and after the database could not be opened. */
  get isOpen(): boolean {
    return this.opening !== null
  }

  read<Result>(use: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
    return this.transact('readonly', use)
  }

  write<Result>(use: (store: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
    return this.transact('readwrite', use)
  }

  private async transact<Result>(mode: IDBTransactionMode, use: (store: IDBObjectStore) => IDBRequest<Result>) {
    const transaction = (await this.open()).transaction(this.storeName, mode, { durability: 'strict' })
    const request = use(transaction.objectStore(this.storeName))
    return new Promise<Result>((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
      // No `abort` follows when the browser has closed the database, as on a full disk.
      transaction.onerror = ({ target }) => reject(transaction.error ?? (target as IDBRequest).error)
    })
  }

  private open(): Promise<IDBDatabase> {
    this.opening ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(this.databaseName, this.version)
      request.onupgradeneeded = () => this.upgrade(request.result, request.transaction as IDBTransaction)
      request.onsuccess = () => {
        request.result.onclose = () => {
          this.opening = null
        }
        resolve(request.result)
      }
      request.onerror = () => {
        this.opening = null
        reject(request.error)
      }
    })
    return this.opening
  }
}
