/*
 * Shows a member's profile in a sheet, followed by their roles, a message button and the actions
 * for moderating them. A single panel value says what is open, so opening the role picker, a
 * sanction or the nickname sheet closes whichever was open before. Permission checks are made here
 * and handed to Sanctions as a function, while the children report presses back through callbacks.
 * Closing the sheet goes through one function that resets the panel and the reason before telling
 * the parent.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { MenuItem } from '../kit/MenuItem';
import { Sheet } from '../kit/Sheet';
import { setString } from '../kit/setString';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { NicknameSheet } from '../menus/NicknameSheet';
import { canBan, canGrant, canModerate } from '../model/permissionRules';
import { P, type PermissionBits } from '../model/permissions';
import {
  useIsTimedOut,
  useMember,
  useMyId,
  useMyMember,
  usePermContext,
  useUser,
} from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { MemberRoles } from './MemberRoles';
import { ProfileBanner } from './ProfileBanner';
import { type Sanction, Sanctions } from './Sanctions';
import { VoiceModerationItems } from './VoiceModerationItems';

interface MemberSheetProps {
  spaceId: string;
  /** The sheet is closed if this is null. */
  userId: string | null;
  /**
   * The parent has to answer by passing a null userId, since the sheet has no other switch for
   * being closed.
   */
  onClose: () => void;
  /** The button for a chat with the member is only shown with this callback. */
  onMessage?: (userId: string) => void;
}

/**
 * 'nick' replaces the whole sheet, while the other values unfold a part within it.
 */
type Panel = 'roles' | 'nick' | Sanction;

/** A member's profile, with all actions that the person may use on them. */
export function MemberSheet({ spaceId, userId, onClose, onMessage }: MemberSheetProps) {
  const t = useT();
  const styles = useStyles();
  const context = usePermContext(spaceId);
  const me = useMyMember(spaceId);
  // Can be missing although userId is set. The role section and the join date are then left out,
  // but the profile is still drawn.
  const member = useMember(spaceId, userId);
  const isSelf = useMyId() === userId;
  const developerMode = useSpacesPrefs((prefs) => prefs.developerMode);
  const [panel, setPanel] = useState<Panel | null>(null);
  // Held here and not in Sanctions, so that a reason typed for a kick is still there after
  // switching to the ban or visiting the nickname sheet.
  const [reason, setReason] = useState('');
  const [purgeSeconds, setPurgeSeconds] = useState(0);
  // Has to stay below the hooks above, because React needs the same hooks to run whether the sheet
  // is open or closed.
  if (!userId || !context) return null;

  // Pressing the part that is open closes it: with 'roles' open, 'roles' leads to null, while any
  // other panel would lead to 'roles'.
  const toggle = (pressed: Panel) => setPanel(panel === pressed ? null : pressed);
  // The comparison is exact, so the ban permission alone is decided by canBan, and any other
  // value, even a combination that contains it, goes to canModerate.
  const may = (bits: PermissionBits) =>
    bits === P.BAN_MEMBERS ? canBan(me, member, context) : canModerate(me, member, bits, context);
  // On their own profile the person needs the right to change their own nickname. For anybody else
  // they need the right to manage nicknames, checked against that member.
  const mayRename = isSelf ? canGrant(me, P.CHANGE_NICKNAME, context) : may(P.MANAGE_NICKNAMES);

  // This component can stay mounted while userId is null, so its state outlives the closed sheet.
  // Without the resets, the next member would open with the last panel and the last reason.
  function close() {
    setPanel(null);
    setReason('');
    onClose();
  }

  // Closing the nickname sheet only clears the panel, which brings the profile back instead of
  // closing everything.
  if (panel === 'nick')
    return (
      <NicknameSheet visible onClose={() => setPanel(null)} spaceId={spaceId} userId={userId} />
    );

  return (
    <Sheet visible onClose={close}>
      <View style={styles.parts}>
        <Profile spaceId={spaceId} userId={userId} />
        {member && (
          <MemberRoles
            member={member}
            context={context}
            isPicking={panel === 'roles'}
            onTogglePicking={() => toggle('roles')}
          />
        )}
        {onMessage && !isSelf && (
          <Button
            icon="chatbubble"
            title={t('spaces.member.message')}
            onPress={() => {
              // The parent hears of the closing before onMessage runs, so a callback that opens a
              // chat doesn't leave the sheet above it. The userId used on the next line is the one
              // from this render and is still set.
              close();
              onMessage(userId);
            }}
          />
        )}
        <View style={styles.menu}>
          {mayRename && (
            <MenuItem
              icon="create-outline"
              label={t('spaces.member.nickname')}
              onPress={() => setPanel('nick')}
            />
          )}
          {developerMode && (
            <MenuItem
              icon="copy-outline"
              label={t('spaces.ui.copyUserId')}
              onPress={() => setString(userId, t('spaces.ui.userIdCopied'))}
            />
          )}
          {!isSelf && <VoiceModerationItems spaceId={spaceId} userId={userId} />}
          <Sanctions
            spaceId={spaceId}
            userId={userId}
            may={may}
            open={panel === 'roles' ? null : panel}
            onOpen={setPanel}
            reason={reason}
            onChangeReason={setReason}
            purgeSeconds={purgeSeconds}
            onChangePurge={setPurgeSeconds}
            onRemoved={close}
          />
        </View>
      </View>
    </Sheet>
  );
}

function Profile({ spaceId, userId }: { spaceId: string; userId: string }) {
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  // The colour gets no default here, since ProfileBanner picks a tone from the user id if it is
  // undefined.
  const { name, color } = useMemberDisplay(spaceId, userId);
  // The banner takes an OwnStatus, so 'offline' is handed to it as 'invisible'.
  const { username, displayName, avatarUrl, activity, status = 'offline' } = useUser(userId) ?? {};
  const member = useMember(spaceId, userId);
  const isTimedOut = useIsTimedOut(spaceId, userId);
  const otherNames = [username && `@${username}`, member?.nickname && displayName].filter(Boolean);

  return (
    <View style={styles.profile}>
      <View style={styles.banner}>
        <ProfileBanner
          userId={userId}
          name={name}
          avatarUrl={avatarUrl}
          status={status === 'offline' ? 'invisible' : status}
          activity={activity}
          color={color}
          ground={S.bg2}
        />
      </View>
      <Text role="heading" style={styles.name}>
        {name}
      </Text>
      <Text style={styles.otherNames}>{otherNames.join(' · ')}</Text>
      {member && (
        <Text style={styles.fact}>
          {tx('Member since {{date}}', { date: dayjs(member.joinedAt).format('MMM D, YYYY') })}
        </Text>
      )}
      {isTimedOut && (
        <Text style={[styles.fact, { color: S.danger }]}>
          {tx('Timed out until {{time}}', {
            time: dayjs(member?.timedOutUntil).format('MMM D, h:mm A'),
          })}
        </Text>
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  parts: { gap: 14 },
  profile: { gap: 3 },
  // Reaches the edges of the sheet in spite of its padding.
  banner: { marginTop: -14, marginHorizontal: -16 },
  name: { color: S.text, fontSize: 22, fontWeight: '700' },
  otherNames: { color: S.text2, fontSize: 14 },
  fact: { color: S.text3, fontSize: 12.5 },
  menu: { marginHorizontal: -6 },
}));
