/*
 * Works out, channel by channel, what a role allows by running the real permission rules on an
 * invented member. The role passed in replaces the stored one with the same id, so unsaved
 * switches count at once. Each channel then gets one of three results: hidden, visible without
 * taking part, or usable.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { ChannelIcon } from '../kit/ChannelIcon';
import { Pill } from '../kit/Pill';
import { useS } from '../kit/tokens';
import { isThread, isVoiceLike } from '../model/channel';
import { computeChannelPermissions } from '../model/permissionRules';
import { has, P } from '../model/permissions';
import type { SpaceRole } from '../model/space';
import { usePermContext } from '../state/selectors';
import { useAdminStyles } from './adminStyles';

/** Shows which channels a member with only this role can use, including unsaved changes. */
export function RolePreview({ role }: { role: SpaceRole }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { id, spaceId, name } = role;
  const stored = usePermContext(spaceId);
  // Without a permission context there is nothing to compute from. The return has to stay below
  // the hooks, which React needs in the same order on each render.
  if (!stored) return null;
  // Builds a new context and leaves the stored one as it is, because other screens read the same
  // store.
  const context = { ...stored, roles: stored.roles.map((one) => (one.id === id ? role : one)) };
  // This member exists only for the calculation. For the everyone role the list of roles is empty,
  // since that role's id is the space's and it applies without being listed.
  const member = {
    spaceId,
    userId: '__preview__',
    roleIds: id === spaceId ? [] : [id],
    joinedAt: '',
  };

  return (
    <View>
      <Text style={styles.muted}>
        {id === spaceId ? t('spaces.set.previewEveryone') : t('spaces.set.previewIntro', { name })}
      </Text>
      {context.channels
        .filter(({ type }) => type !== 'category' && !isThread(type))
        .map((channel) => {
          const bits = computeChannelPermissions(member, channel, context);
          const isVoice = isVoiceLike(channel.type);
          const isSeen = has(bits, P.VIEW_CHANNEL);
          // Taking part means connecting in a voice-like channel and sending messages in others. A
          // text channel with VIEW_CHANNEL but no SEND_MESSAGES is therefore shown as read-only.
          // Without VIEW_CHANNEL it counts as hidden, even if SEND_MESSAGES is set.
          const mayAct = has(bits, isVoice ? P.CONNECT : P.SEND_MESSAGES);
          return (
            <View key={channel.id} style={styles.row}>
              <ChannelIcon type={channel.type} />
              <Text
                numberOfLines={1}
                style={[styles.name, styles.fill, !isSeen && { color: S.text3 }]}
              >
                {channel.name}
              </Text>
              {!isSeen && <Pill text={t('spaces.set.hidden')} color={S.text3} />}
              {isSeen && !mayAct && <Pill text={t('spaces.set.readOnly')} color={S.warning} />}
              {isSeen && mayAct && (
                <Pill
                  text={t(isVoice ? 'spaces.set.canJoin' : 'spaces.set.canChat')}
                  color={S.success}
                />
              )}
            </View>
          );
        })}
    </View>
  );
}
