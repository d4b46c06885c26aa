/*
 * Builds spaces and their contents for the tests, through the same procedures and storage calls
 * that a signed-in person uses. makeSpace comes first, and the ids it returns are what the other
 * helpers take as channel, space or start of a path. The helpers fill in plain defaults and let
 * the caller override them.
 */
import { randomUUID } from 'node:crypto';
import type { Sender } from './sender.fixture.ts';

/**
 * Permissions are sums of powers of two, so this is 1024. Shifting with << works on 32 bits and
 * would turn bit 35 into 8, hence the powers.
 */
export const VIEW = 2 ** 10;
/**
 * The permissions to view, send, read history, attach files, react, invite, connect, and use
 * threads.
 */
export const USUAL = [10, 11, 16, 15, 6, 0, 20, 35, 38].reduce((all, bit) => all + 2 ** bit, 0);
export const SEALED = `{"v":1,"n":"${'n'.repeat(32)}","c":"${'c'.repeat(30)}"}`;

/**
 * Creates a space with an open channel, and with a channel and a stage that only the role "Staff"
 * may view.
 */
export async function makeSpace(owner: Sender, mode = 'community', ...members: Sender[]) {
  // The ids are chosen here, so that roles, overwrites and channels can refer to each other within
  // one request.
  const [id, staff, category, open, hidden, stage] = [
    randomUUID(),
    randomUUID(),
    randomUUID(),
    randomUUID(),
    randomUUID(),
    randomUUID(),
  ];
  const role = { color: 0, hoist: false, mentionable: false };
  // The first entry hides a channel from everyone, because the role of all members has the id of
  // the space. The second shows it again to "Staff", whose own permissions are 0.
  const overwrites = [
    { id, allow: 0, deny: VIEW },
    { id: staff, allow: VIEW, deny: 0 },
  ];
  await owner.call('space_create', {
    p_payload: {
      space: { id, name: 'Chess club', accent: '#123456', mode, systemChannelId: open },
      roles: [
        { ...role, id, position: 0, permissions: USUAL },
        { ...role, id: staff, name: 'Staff', position: 1, permissions: 0 },
      ],
      channels: [
        { id: category, type: 'category', name: 'Rooms', position: 0 },
        { id: open, type: 'text', name: 'lobby', position: 0, parentId: category },
        { id: hidden, type: 'text', name: 'secret-room', position: 1, overwrites, synced: true },
        { id: stage, type: 'stage', name: 'secret-stage', position: 2, overwrites },
      ],
    },
  });
  const { code } = await owner.call('space_create_invite', {
    p_space: id,
    p_channel: null,
    p_max_uses: 0,
    p_max_age: 0,
  });
  // One invite serves all members, who join one after the other in the given order.
  for (const member of members) await member.call('space_accept_invite', { p_code: code });
  return { id, staff, category, open, hidden, stage, code: code as string };
}

export const say = (who: Sender, channel: string, text: string | null, more: object = {}) =>
  who.call('space_send_message', {
    p_channel: channel,
    p_nonce: randomUUID(),
    p_content: text,
    ...more,
  });

export const addFile = (who: Sender, space: string, more: object = {}) =>
  who.call('space_add_file', {
    p_space: space,
    p_parent: null,
    p_url: null,
    p_size: null,
    p_name: 'folder',
    p_mime: null,
    p_sealed: null,
    ...more,
  });

/** Uploads a file and returns its URL. */
export async function upload(who: Sender, path: string, contentType = 'image/png') {
  // The announced size is that of the content below: "bytes" has 5 bytes.
  await who.call('space_begin_upload', { p_name: path, p_size: 5 });
  const bucket = who.client.storage.from('space-media');
  const { error } = await bucket.upload(path, 'bytes', { contentType });
  // The storage client returns errors instead of throwing them. Without this line, a refused
  // upload would look like a success to the tests.
  if (error) throw error;
  return bucket.getPublicUrl(path).data.publicUrl;
}
