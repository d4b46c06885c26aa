/*
 * Simulates a browser that closes its IndexedDB connection, and checks that two simultaneous reads
 * recover through one shared new connection.
 */
import { expect, test, vi } from 'vitest';
import { browserTables } from './browserTables';

test("the browser's database is reopened after its connection was lost", async () => {
  const connections: { isLost: boolean }[] = [];
  function connect() {
    const connection = { isLost: false };
    connections.push(connection);
    return {
      transaction() {
        if (connection.isLost) throw new DOMException('It is closing.', 'InvalidStateError');
        const transaction = { oncomplete() {}, objectStore: () => 'photos' };
        // Fires after the caller has set `oncomplete`, which happens only once this function has
        // returned.
        setTimeout(() => transaction.oncomplete());
        return transaction;
      },
    };
  }
  vi.stubGlobal('indexedDB', {
    open() {
      const request = { onsuccess() {}, result: connect() };
      setTimeout(() => request.onsuccess());
      return request;
    },
  });
  const { read } = browserTables('files', ['photos']);
  const readsPhotos = () => read('photos', (table) => Object({ result: table }));
  expect(await readsPhotos()).toBe('photos');
  for (const connection of connections) connection.isLost = true;
  // Both reads fail on the lost connection. The first replaces it, and the second sees that and
  // joins, so two connections exist in total, not three.
  expect(await Promise.all([readsPhotos(), readsPhotos()])).toEqual(['photos', 'photos']);
  expect(connections).toHaveLength(2);
});
