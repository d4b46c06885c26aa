/*
 * Keeps the demo's files and folders in one flat list in memory, where parentId forms the tree and
 * spaceId separates the spaces. Changes replace the list instead of editing it in place. Moving
 * and removing both collect the whole subtree first, and signing out empties the list, so the next
 * session doesn't see these entries.
 */
import { requireSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { generateUUID } from '@/core/backend';
import type { SpaceFile } from '../../model/message';
import type { FileTree } from '../fileTree';
import { SpacesError } from '../refusals';

/**
 * The files of all spaces, newest first. Only in memory, because the addresses of picked files
 * become invalid when the app closes.
 */
let entries: SpaceFile[] = [];

onSignedOut(() => {
  entries = [];
});

export const demoFileTree: FileTree = {
  list: async ({ id }) => ({
    entries: entries.filter(({ spaceId }) => spaceId === id),
    rest: null,
  }),

  createFolder: async ({ id: spaceId }, parentId, name) =>
    add({ spaceId, parentId, isFolder: true, name, mime: '', size: 0, url: null }),

  upload: async ({ id: spaceId }, parentId, { uri, name, mime, size = 0 }) =>
    add({ spaceId, parentId, isFolder: false, name, mime, size, url: uri }),

  rename: async (_, { id }, name) => change(id, { name }),

  async move({ id }, parentId) {
    // A folder below itself would form a loop cut off from the root. A null parent means the top
    // level and needs no check.
    if (parentId && idsFrom(id).has(parentId))
      throw new SpacesError('A folder can’t be moved into itself.');
    change(id, { parentId });
  },

  async remove({ id }) {
    const gone = idsFrom(id);
    entries = entries.filter((entry) => !gone.has(entry.id));
  },
};

function add(fields: Omit<SpaceFile, 'id' | 'uploaderId' | 'createdAt'>): SpaceFile {
  const entry = {
    ...fields,
    id: generateUUID(),
    channelId: null,
    messageId: null,
    uploaderId: requireSession().userId,
    createdAt: new Date().toISOString(),
  };
  entries = [entry, ...entries];
  return entry;
}

function change(id: string, fields: Partial<SpaceFile>): void {
  entries = entries.map((entry) => (entry.id === id ? { ...entry, ...fields } : entry));
}

/** The ids of an entry and everything inside it. */
function idsFrom(topId: string): Set<string> {
  const ids = new Set([topId]);
  // A Set also visits ids added while it is being looped over, so for A > B > C, A adds B and B
  // then adds C.
  for (const id of ids) for (const entry of entries) if (entry.parentId === id) ids.add(entry.id);
  return ids;
}
