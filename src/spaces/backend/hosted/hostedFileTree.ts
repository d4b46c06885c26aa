/*
 * Keeps the folders and files of a space on the server, and turns its rows into entries for the
 * app. Writing takes the key from keyFor, and columnsOf then fills either the plain name and type
 * or one sealed text, depending on whether there is a key. Reading goes the other way: entriesOf
 * opens the rows with descriptionOf, and entryOf joins the result with the plain columns. Ids,
 * parents, sizes and addresses stay readable to the server in both cases.
 */
import type { Row } from '@schema';
import { MAX_ROWS } from '@/core/allRows';
import { callProcedure, generateUUID } from '@/core/backend';
import { cleanName } from '@/core/cleanName';
import { cutText } from '@/core/cutText';
import { idsOfTries } from '@/core/idsOfTries';
import { tx } from '@/i18n/phrases';
import { sanitizeFileName } from '@/media/fileName';
import { attachmentKeyOf, mimeOf } from '../../model/attachment';
import type { SpaceAttachment, SpaceFile } from '../../model/message';
import type { Space } from '../../model/space';
import { type FileTree, MAX_NAME_LENGTH } from '../fileTree';
import { fieldsOf } from './keys/sealedFormats';
import { type SpaceKey, spaceCrypto } from './keys/spaceCrypto';
import { reachableUrl, uploadObject } from './uploadObject';
import { isoTime } from './wire';

/** The part of an entry that is encrypted in a private space. */
type Description = Pick<SpaceFile, 'name' | 'mime' | 'enc' | 'locked'>;

/** The most entries of a folder that the server returns at once. */
const PART_LENGTH = 500;

/**
 * Remembers the id of a folder until the server confirms it. A repeated try with the same space,
 * parent and name sends the same id, while a second folder of that name, made after a success,
 * gets a new one.
 */
const withId = idsOfTries();

export const hostedFileTree: FileTree = {
  async list(space, part) {
    if (!part) {
      const rows = await callProcedure('space_list_files', { p_space: space.id });
      // A full answer may be cut off, so the rest is then loaded by folder, starting from a time
      // later than all others.
      const rest = rows.length < MAX_ROWS ? null : 'infinity';
      return { entries: await entriesOf(space, rows), rest };
    }
    const { folderId, until } = part;
    const rows = await callProcedure('space_list_folder', {
      p_space: space.id,
      p_folder: folderId,
      p_until: until,
    });
    // The answer may also contain rows from outside the folder. They are returned too, but must
    // not count towards the length of the part.
    const within = rows.filter(({ parent_id }) => parent_id === folderId);
    // With 499 rows of the folder, nothing is left to load. With 500, the time of the last one
    // marks where the next part starts.
    const rest = within.length < PART_LENGTH ? null : (within.at(-1)?.created_at ?? null);
    return { entries: await entriesOf(space, rows), rest };
  },

  createFolder: (space, parentId, name) =>
    withId({ spaceId: space.id, parentId, name }, async (id) =>
      add(space, await keyFor(space), id, parentId, { name, mime: '' }),
    ),

  async upload(space, parentId, file, onStep) {
    const key = await keyFor(space);
    onStep(tx(key ? 'Encrypting…' : 'Uploading…'));
    // The file's key goes into the description, to be sealed with the name, while the address and
    // size become plain columns.
    const { enc, ...stored } = await uploadObject(space, 'file', file, () =>
      onStep(tx('Uploading…')),
    );
    const description = { name: file.name, mime: mimeOf(file.mime), enc };
    return add(space, key, generateUUID(), parentId, description, stored);
  },

  async rename(space, { id, mime, enc }, wanted) {
    // Name, type and file key are sealed as one text, so a new name means sealing all three again.
    // Without enc, the file could no longer be opened.
    const { name, sealed } = await columnsOf(await keyFor(space), { name: wanted, mime, enc });
    await callProcedure('space_rename_file', { p_file: id, p_name: name, p_sealed: sealed });
  },

  move: ({ id }, parentId) => callProcedure('space_move_file', { p_file: id, p_parent: parentId }),

  remove: ({ id }) => callProcedure('space_remove_file', { p_file: id }),
};

/** Adds the files of a sent message to the file tree. */
export async function indexShared(
  key: SpaceKey | null,
  messageId: string,
  attachments: SpaceAttachment[],
): Promise<void> {
  try {
    const files = await Promise.all(
      attachments.map(async ({ url, size = null, name, mime, enc }) => ({
        url,
        size,
        ...(await columnsOf(key, { name, mime, enc })),
      })),
    );
    await callProcedure('space_share_files', { p_message: messageId, p_files: files });
  } catch {
    // Ignore errors, because the message was sent and shows its files anyway.
  }
}

/** Returns the key to encrypt with. Null only in community spaces, where nothing is encrypted. */
export const keyFor = async (space: Space): Promise<SpaceKey | null> =>
  space.mode === 'community' ? null : spaceCrypto.keyToSeal(space);

async function add(
  space: Space,
  key: SpaceKey | null,
  id: string,
  parentId: string | null,
  description: Description,
  stored?: { url: string; size: number },
): Promise<SpaceFile> {
  const { name, mime, sealed } = await columnsOf(key, description);
  const row = await callProcedure('space_add_file', {
    p_space: space.id,
    p_parent: parentId,
    p_url: stored?.url ?? null,
    p_size: stored?.size ?? null,
    p_name: name,
    p_mime: mime,
    p_sealed: sealed,
    p_id: id,
  });
  // The description is still at hand in plain text, so the new row needs no decryption.
  return entryOf(row, description);
}

async function entriesOf(space: Space, rows: Row<'space_files'>[]): Promise<SpaceFile[]> {
  const entries = await Promise.all(
    rows.map(async (row) => {
      const description = await descriptionOf(space, row);
      // An empty list disappears in flat(), which drops rows without a valid description and keeps
      // the order of the others.
      return description ? entryOf(row, description) : [];
    }),
  );
  return entries.flat();
}

async function columnsOf(key: SpaceKey | null, { name, mime, enc }: Description) {
  if (!key) return { name: cutText(name, MAX_NAME_LENGTH), mime, sealed: null };
  // The name is sealed at full length, because the server can't check it. entryOf cuts it when
  // reading.
  const sealed = await spaceCrypto.seal(key, JSON.stringify({ name, mime, enc }));
  return { name: null, mime: null, sealed };
}

/** Returns null if a member has encrypted something other than a description. */
async function descriptionOf(space: Space, row: Row<'space_files'>): Promise<Description | null> {
  if (!row.sealed) return { name: row.name ?? '', mime: row.is_folder ? '' : mimeOf(row.mime) };
  let text: string | null = null;
  // Rows don't contain the version of their key, so try all versions, newest first.
  for (let version = space.keyVersion ?? 1; version > 0 && text === null; version--)
    text = await spaceCrypto.open(space.id, version, row.sealed);
  // Without a fitting key the entry stays in the list under a placeholder name, unlike one with
  // invalid content, which is dropped.
  if (text === null) return { name: `🔒 ${tx('Locked file')}`, mime: '', locked: true };
  const { name, mime, enc } = fieldsOf(text);
  if (typeof name !== 'string') return null;
  return { name, mime: row.is_folder ? '' : mimeOf(mime), enc: attachmentKeyOf(enc) };
}

/** Cleans a name. Members choose the names, and could use them to hide a file's type. */
const shownName = ({ is_folder }: Row<'space_files'>, name: string): string =>
  is_folder ? cleanName(name) || '…' : (sanitizeFileName(name) ?? 'file');

/**
 * The cleaned name must come after the spread description, or the raw name would replace it.
 */
const entryOf = (row: Row<'space_files'>, description: Description): SpaceFile => ({
  ...description,
  name: cutText(shownName(row, description.name), MAX_NAME_LENGTH),
  id: row.id,
  spaceId: row.space_id,
  parentId: row.parent_id,
  isFolder: row.is_folder,
  size: row.size ?? 0,
  url: row.url && reachableUrl(row.url),
  channelId: row.channel_id,
  messageId: row.message_id,
  uploaderId: row.uploader_id,
  createdAt: isoTime(row.created_at),
});
