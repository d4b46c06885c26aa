import { loadOnce } from '@/platform/loadOnce';

/** Tables in IndexedDB, which can store key objects and large files directly. */
export function browserTables<Table extends string>(name: string, tables: Table[]) {
  const connect = () =>
    new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => {
        for (const table of tables) request.result.createObjectStore(table);
      };
      request.onsuccess = () => resolve(request.result);
      request.onerror = () => reject(request.error);
    });
  let open = loadOnce(connect);

  async function begin(
    mode: IDBTransactionMode,
    table: Table,
    isRetry = false,
  ): Promise<IDBTransaction> {
    const opened = open;
    const database = await opened();
    try {
      // With "strict", data that was reported as stored survives a power cut.
      return database.transaction(table, mode, { durability: 'strict' });
    } catch (error) {
      // The browser can close the connection by itself. Nothing was requested yet, so reconnect and
      // retry.
      if (isRetry || (error as DOMException).name !== 'InvalidStateError') throw error;
      if (open === opened) open = loadOnce(connect);
      return begin(mode, table, true);
    }
  }

  const access = async <T>(
    mode: IDBTransactionMode,
    table: Table,
    ask: (store: IDBObjectStore) => IDBRequest<T>,
  ) => {
    const transaction = await begin(mode, table);
    const request = ask(transaction.objectStore(table));
    return new Promise<T>((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result);
      transaction.onabort = () => reject(transaction.error);
    });
  };

  return {
    read: <T>(table: Table, ask: (store: IDBObjectStore) => IDBRequest<T>) =>
      access('readonly', table, ask),
    change: <T>(table: Table, ask: (store: IDBObjectStore) => IDBRequest<T>) =>
      access('readwrite', table, ask),
  };
}
