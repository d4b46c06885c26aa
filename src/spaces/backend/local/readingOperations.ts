/*
 * Keeps the person's read markers and notification settings in the local database. The writes
 * change `local.db` and then call `persist`, while the reads hand out copies, so that a caller
 * can't alter the stored records.
 */
import { readUpTo, withNotificationSetting } from '../../model/message';
import { SpacesError } from '../refusals';
import type { ReadingOperations } from '../spacesBackend';
import { copy, type LocalSpaces } from './localSpaces';

export const readingOperations = (local: LocalSpaces): ReadingOperations => ({
  async ackChannel(channelId, messageId) {
    local.db.readStates[channelId] = readUpTo(channelId, messageId);
    local.persist();
  },

  getReadStates: async () => copy(Object.values(local.db.readStates)),

  getNotificationSettings: async () => copy(local.db.notif),

  async setNotificationSetting(setting) {
    const { spaceId, channelId } = setting;
    if (!local.memberOf(spaceId)) throw new SpacesError('Space not found');
    // The result is unused. The lookup refuses a channel that is not in this space before anything
    // is stored.
    if (channelId) local.findChannel(channelId, { spaceId });
    local.db.notif = withNotificationSetting(local.db.notif, copy(setting));
    local.persist();
  },
});
