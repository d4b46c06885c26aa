/*
 * Lays out the tiles of a group call. It first describes this device as one more participant,
 * ahead of the remote ones. If a remote participant presents, that tile becomes large and the
 * others go into a scrolling strip; otherwise all share an even grid. Both layouts draw their
 * tiles through tileOf, so the own tile is treated the same in each.
 */
import { ScrollView, Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { useLayout } from '@/ui/useLayout';
import type { ActiveCall, CallParticipant } from '../callStore';
import { ParticipantTile } from './ParticipantTile';
import { STAGE } from './stageColours';
import { gridShape } from './stageRules';

/**
 * Shows everybody in a grid. If somebody else shares their screen, shows that screen and a strip of
 * the others.
 */
export function GroupCallGrid({ call }: { call: ActiveCall }) {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const ownName = useAuthStore(({ user }) => user?.displayName);
  const { local, participants, presenterId, activeSpeakerId } = call;
  // The own entry reports screenSharing as false even during sharing, so its tile keeps the plain
  // name, and a separate note above the grid says who presents. The object is new in each render,
  // so comparisons with `own` hold only within one render.
  const own: CallParticipant = {
    deviceId: 'local',
    name: t('common.you'),
    audioMuted: local.micMuted,
    videoEnabled: local.cameraOn && !local.screenSharing,
    screenSharing: false,
    connection: 'connected',
    picture: local.picture,
    speaking: local.speaking,
  };
  const everybody = [own, ...participants];
  // Only the own tile gets an avatarName, because its name is the word for "You" and the avatar
  // needs the real one. If no user is signed in, the tile falls back to its name.
  const tileOf = (participant: CallParticipant, compact: boolean) => (
    <ParticipantTile
      participant={participant}
      avatarName={participant === own ? ownName : undefined}
      active={participant.deviceId === activeSpeakerId}
      mirror={participant === own && local.facing === 'user'}
      zOrder={participant === own ? 1 : 0}
      compact={compact}
    />
  );

  // Searches the remote participants and not `everybody`, so this device's own sharing leads to
  // the grid below.
  const presenter = participants.find(({ deviceId }) => deviceId === presenterId);
  if (presenter)
    return (
      <>
        <View style={styles.presented}>{tileOf(presenter, false)}</View>
        <ScrollView horizontal style={styles.strip} showsHorizontalScrollIndicator={false}>
          {everybody
            .filter((one) => one !== presenter)
            .map((one) => (
              <View key={one.deviceId} style={styles.inStrip}>
                {tileOf(one, true)}
              </View>
            ))}
        </ScrollView>
      </>
    );

  // The shares are percentages of the grid: 2 columns and 3 rows would make each tile 50% wide and
  // about 33% high. From five tiles on, the tiles are compact.
  const { cols, rows } = gridShape(everybody.length, isWide);
  return (
    <>
      {presenterId === 'local' && (
        <Text style={[styles.note, styles.presenting]}>{t('call.youPresenting')}</Text>
      )}
      <View style={styles.grid}>
        {everybody.map((one) => (
          <View
            key={one.deviceId}
            style={{ width: `${100 / cols}%`, height: `${100 / rows}%`, padding: 3 }}
          >
            {tileOf(one, everybody.length > 4)}
          </View>
        ))}
      </View>
      {participants.length === 0 && call.status === 'connected' && (
        <Text style={styles.note}>{t('call.waitingOthers')}</Text>
      )}
    </>
  );
}

/**
 * The strip's height of 116 is the 110 of a tile plus 3 of padding above and below. flexGrow: 0
 * stops the ScrollView from taking space from the presented tile.
 */
const useStyles = makeStyles((c, type) => ({
  grid: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' },
  presented: { flex: 1, padding: 3 },
  strip: { flexGrow: 0, height: 116, paddingVertical: 3 },
  inStrip: { width: 100, height: 110, marginHorizontal: 3 },
  note: { ...type.label, padding: 8, textAlign: 'center', color: c.onStageMuted },
  presenting: { color: STAGE.amber },
}));
