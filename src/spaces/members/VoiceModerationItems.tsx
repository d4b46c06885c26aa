/*
 * Looks up the member's voice state in the space and offers actions on it, each behind its own
 * permission. A press passes that voice state and the one field to change to moderateVoice, so
 * nothing is changed locally here.
 */
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { MenuItem } from '../kit/MenuItem';
import { has, P } from '../model/permissions';
import { dataOf, useBasePerms } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { moderateVoice } from '../voice/moderateVoice';

/**
 * Menu items for moderating a member in voice. The backend checks the member's rank and the
 * channel's permissions.
 */
export function VoiceModerationItems({ spaceId, userId }: { spaceId: string; userId: string }) {
  const t = useT();
  const tx = useTx();
  const perms = useBasePerms(spaceId);
  // Gives undefined for a member who is not in voice, and the menu then gets no items from here.
  const voice = useSpacesStore((state) =>
    dataOf(state, spaceId).voiceStates.find((voice) => voice.userId === userId),
  );
  if (!voice) return null;
  const { serverMute, serverDeaf } = voice;

  // The toggles send the opposite of the state they show: with serverMute true, the label offers
  // to unmute and the press sends false. Disconnecting is a move to no channel, hence moveTo null.
  return (
    <>
      {has(perms, P.MUTE_MEMBERS) && (
        <MenuItem
          icon={serverMute ? 'mic' : 'mic-off'}
          label={tx(serverMute ? 'Server Unmute' : 'Server Mute')}
          onPress={() => moderateVoice(voice, { serverMute: !serverMute })}
        />
      )}
      {has(perms, P.DEAFEN_MEMBERS) && (
        <MenuItem
          icon="volume-mute-outline"
          label={tx(serverDeaf ? 'Server Undeafen' : 'Server Deafen')}
          onPress={() => moderateVoice(voice, { serverDeaf: !serverDeaf })}
        />
      )}
      {has(perms, P.MOVE_MEMBERS) && (
        <MenuItem
          danger
          icon="log-out-outline"
          label={t('spaces.ui.disconnectVoice')}
          onPress={() => moderateVoice(voice, { moveTo: null })}
        />
      )}
    </>
  );
}
