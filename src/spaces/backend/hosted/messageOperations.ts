/*
 * Sends, edits, loads and searches messages, and creates threads, in spaces with and without
 * encryption. The key that keyFor returns for a space decides the form: with a key, text and
 * attachments are packed and sealed on the device, and without one they are sent readable. Sending
 * therefore has a fixed order: check the text, find the space, get its key, upload the files,
 * store the message, and decode the stored answer.
 */
import { callProcedure } from '@/core/backend';
import { idsOfTries } from '@/core/idsOfTries';
import type { Phrase } from '@/i18n/phrases';
import { isWebAddress } from '../../model/attachment';
import { parseMentions } from '../../model/markup';
import { MESSAGE_PAGE_SIZE, type SpaceAttachment } from '../../model/message';
import { parseSearchQuery } from '../../model/searchQuery';
import type { Space } from '../../model/space';
import { checkedContent } from '../checkedContent';
import { SpacesError } from '../refusals';
import type { MessageOperations, OutgoingMessage } from '../spacesBackend';
import { decodeMessage } from './decodeMessage';
import { indexShared, keyFor } from './hostedFileTree';
import type { HostedSpaces } from './hostedSpaces';
import { packBody } from './keys/sealedFormats';
import { type SpaceKey, spaceCrypto } from './keys/spaceCrypto';
import { type Uploaded, uploadObject } from './uploadObject';
import { toWire } from './wire';

export function messageOperations(hosted: HostedSpaces): MessageOperations {
  /**
   * Finished uploads of unsent messages, by the message's nonce and the file's URI on this device.
   * Retries use them again.
   */
  const uploadsByNonce = new Map<string, Map<string, Uploaded>>();
  const withId = idsOfTries();

  /**
   * Loads an unknown space, because nothing may be sent before it is clear whether it must be
   * encrypted.
   */
  async function spaceOf(channelId: string, refusal: Phrase): Promise<Space> {
    // A space in memory costs no request. One fetched here is not stored by this function, so the
    // next call for the same channel may ask again.
    const space =
      hosted.spaces.get(hosted.channels.get(channelId)?.spaceId ?? '') ??
      (await callProcedure('space_of_channel', { p_channel: channelId }));
    if (!space) throw new SpacesError(refusal);
    return space;
  }

  // Uploads files one after another and records each as soon as it is finished. If the third of
  // three fails, a retry with the same nonce uploads only the third. A URI that occurs twice in a
  // message is uploaded once.
  async function uploadAttachments(space: Space, { nonce, attachments = [] }: OutgoingMessage) {
    const finished = uploadsByNonce.get(nonce) ?? new Map<string, Uploaded>();
    const uploaded: SpaceAttachment[] = [];
    for (const attachment of attachments) {
      const { url: uri, name, mime } = attachment;
      if (!isWebAddress(uri) && !finished.has(uri)) {
        finished.set(uri, await uploadObject(space, 'attachment', { uri, name, mime }));
        uploadsByNonce.set(nonce, finished);
      }
      // The uploaded fields must come last to replace the local ones. A web address has no
      // finished upload, and spreading undefined leaves it unchanged.
      uploaded.push({ ...attachment, ...finished.get(uri) });
    }
    return uploaded;
  }

  async function sendMessage(outgoing: OutgoingMessage) {
    const { channelId, nonce, replyToId = null } = outgoing;
    // Runs before any request, so that a text that is refused here costs no upload.
    const content = checkedContent(outgoing.content, Boolean(outgoing.attachments?.length));
    const space = await spaceOf(
      channelId,
      'You do not have permission to send messages in this channel.',
    );
    const key = await keyFor(space);
    const attachments = await uploadAttachments(space, outgoing);
    // In an encrypted space, only the URLs are sent beside the sealed body. The full attachments
    // are packed inside it by bodyOf.
    const files = key
      ? { p_sealed_urls: attachments.map(({ url }) => url) }
      : { p_attachments: toWire(attachments) };
    const stored = await callProcedure('space_send_message', {
      p_channel: channelId,
      p_nonce: nonce,
      p_reply_to: replyToId,
      ...(await bodyOf(key, content, attachments)),
      ...files,
    });

    // Reached only once the message is stored. If the call above throws, the uploads stay
    // available for a retry.
    uploadsByNonce.delete(nonce);
    const message = await decodeMessage(stored);
    // Not awaited, so the sender gets the message back without waiting for the file index.
    if (message.attachments.length > 0) void indexShared(key, message.id, message.attachments);
    return message;
  }

  return {
    sendMessage,

    async fetchMessages(channelId, beforeId, limit = MESSAGE_PAGE_SIZE) {
      // Only the newest page waits for the channel's topic. Otherwise a message sent between
      // loading and joining could be in neither the page nor the events.
      if (!beforeId) await hosted.waitFor(hosted.topicOf(channelId));
      return hosted.decode(
        await callProcedure('space_get_messages', {
          p_channel: channelId,
          p_before: beforeId,
          p_limit: limit,
        }),
      );
    },

    async editMessage(messageId, channelId, typed, attachments = []) {
      const key = await keyFor(await spaceOf(channelId, 'You do not have access to this channel.'));
      // A sealed body replaces text and attachments together, so the caller must pass the existing
      // attachments again or the edited message loses them.
      const sealed =
        key &&
        (await spaceCrypto.seal(
          key,
          packBody(checkedContent(typed, attachments.length > 0), attachments),
        ));
      await callProcedure('space_edit_message', {
        p_message: messageId,
        p_content: key ? null : typed,
        p_ciphertext: sealed,
        p_key_version: key?.version ?? null,
      });
    },

    deleteMessage: (messageId) => callProcedure('space_delete_message', { p_message: messageId }),

    toggleReaction: (messageId, _, emoji) =>
      callProcedure('space_toggle_reaction', { p_message: messageId, p_emoji: emoji }),

    setPinned: (messageId, _, pinned) =>
      callProcedure('space_set_pinned', { p_message: messageId, p_pinned: pinned }),

    async createThread(input) {
      const { parentChannelId, name, fromMessageId, isPrivate, tagIds, content } = input;
      // Missing or blank content is falsy and falls through the next two lines: no space or key is
      // looked up, and spreading body adds no fields to the call.
      const text = content?.trim() && checkedContent(content, false);
      const space = text && (await spaceOf(parentChannelId, 'You can’t create threads here.'));
      const body = space && (await bodyOf(await keyFor(space), text));
      const thread = await withId(input, (p_id) =>
        callProcedure('space_create_thread', {
          p_parent: parentChannelId,
          p_name: name,
          p_from: fromMessageId ?? null,
          p_private: isPrivate ?? false,
          p_tags: tagIds ?? [],
          ...body,
          p_id,
        }),
      );
      return hosted.addChannel(thread);
    },

    async searchMessages(spaceId, query) {
      // A sender without text is enough for a search. A space that isn't in memory gives no
      // results, because its mode is unknown.
      const { from, text } = parseSearchQuery(query);
      // In a private space, the server can't read the messages, and must not get the search text.
      if ((!from && !text) || hosted.spaces.get(spaceId)?.mode !== 'community') return [];
      return hosted.decode(
        await callProcedure('space_search_messages', {
          p_space: spaceId,
          p_query: text,
          p_from: from || null,
        }),
      );
    },
  };
}

/**
 * With an encrypted text, the server also gets the ids of the people and roles that it mentions.
 */
async function bodyOf(key: SpaceKey | null, content: string, attachments: SpaceAttachment[] = []) {
  // Without a key, attachments are ignored here, because sendMessage passes them separately as
  // p_attachments.
  if (!key) return { p_content: content };
  const { users, roles, everyone } = parseMentions(content);
  return {
    p_ciphertext: await spaceCrypto.seal(key, packBody(content, attachments)),
    p_key_version: key.version,
    p_mentions: users,
    p_mention_roles: roles,
    p_mention_everyone: everyone,
  };
}
