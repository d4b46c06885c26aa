import { loadOnce } from '@/platform/loadOnce';

/** Tables in the browser's own store (IndexedDB), which takes keys and large files as they are. */
export function browserTables<Table extends string>(name: string, tables: Table[]) {
  const open = loadOnce(
    () =>
      new Promise<IDBDatabase>((resolve, reject) => {
        const request = indexedDB.open(name, 1);
        request.onupgradeneeded = () => {
          for (const table of tables) request.result.createObjectStore(table);
        };
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      }),
  );

  const access = async <T>(
    mode: IDBTransactionMode,
    table: Table,
    ask: (store: IDBObjectStore) => IDBRequest<T>,
  ) => {
    // Strict: what was said to be stored survives a power cut.
    const transaction = (await open()).transaction(table, mode, { durability: 'strict' });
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
