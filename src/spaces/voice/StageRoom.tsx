/*
 * Shows a stage channel: its topic, the speakers, the listeners and the person's own controls. The
 * members present come from the store and are split by suppress on each render, so someone who is
 * moved changes groups by themselves. The local state holds only which sheet is open and which
 * member a moderator has chosen. Sheets and menus send their actions on their own, and the result
 * returns here through the store.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { ScrollArea } from '@/ui/ScrollArea';
import { ChannelHeader } from '../channel/ChannelHeader';
import type { ChannelViewProps } from '../channel/channelViewProps';
import { useFormatTime } from '../channel/formatTime';
import { HeaderBtn } from '../channel/HeaderBtn';
import { SectionLabel } from '../kit/SectionLabel';
import { StatusPill } from '../kit/StatusPill';
import { spacesStyles } from '../kit/tokens';
import type { SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import type { VoiceState } from '../model/voice';
import { dataOf, useChannelPerms, useMyId, useMyVoice, useVoiceMembers } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { StageControls } from './StageControls';
import { StagePerson } from './StagePerson';
import { RaisedHandsSheet, StageMemberMenu, StartStageSheet } from './StageSheets';

export function StageRoom({ channel, ...props }: ChannelViewProps & { channel: SpaceChannel }) {
  const { spaceId, channelId, onBack, onPressUser } = props;
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const formatTime = useFormatTime();
  const myId = useMyId();
  // This can belong to another channel, so it is compared with channelId before StageControls gets
  // it. Otherwise someone connected elsewhere would see the buttons of a joined person.
  const mine = useMyVoice();
  const present = useVoiceMembers(spaceId, channelId);
  // Undefined while the stage is not live. The channel can be open and have people in it even
  // then, and the card shows the channel's name in place of a topic.
  const stage = useSpacesStore((state) =>
    dataOf(state, spaceId).stages.find((stage) => stage.channelId === channelId),
  );
  // Decides over starting and ending the stage, the list of raised hands and the member menu.
  const isModerator = has(useChannelPerms(spaceId, channelId), P.MUTE_MEMBERS | P.MOVE_MEMBERS);
  // One value for both sheets, so they cannot be open together.
  const [sheet, setSheet] = useState<'start' | 'hands' | null>(null);
  // Holds the id and not the voice state, which would grow old while the menu is open.
  const [chosenId, setChosenId] = useState<string | null>(null);

  // With five present, two of them suppressed, the headings count 3 on stage and 2 listening,
  // while the line beside LIVE counts all 5.
  const speakers = present.filter(({ suppress }) => !suppress);
  const listeners = present.filter(({ suppress }) => suppress);
  // Taken from the listeners, so a speaker whose request is still set is not counted as waiting.
  const hands = listeners.filter(({ requestToSpeakAt }) => requestToSpeakAt);
  // Looked up again on each render, so the menu follows changes such as a mute, and closes when
  // the member leaves. Resetting the id during the render is fine here, as the condition is false
  // on the next one.
  const chosen = present.find(({ userId }) => userId === chosenId);
  // Otherwise the menu would open again when the member comes back.
  if (chosenId && !chosen) setChosenId(null);

  // A plain function and not a component: a component defined in here would be a new type on each
  // render, and React would mount all avatars anew. A moderator's press opens the menu, except on
  // themselves, where it does the same as for others.
  const people = (group: VoiceState[], nobody: string) => (
    <View style={styles.people}>
      {group.map((voice) => (
        <StagePerson
          key={voice.userId}
          voice={voice}
          hostId={stage?.startedBy}
          onPress={isModerator && voice.userId !== myId ? setChosenId : onPressUser}
        />
      ))}
      {group.length === 0 && <Text style={styles.plain}>{nobody}</Text>}
    </View>
  );

  // The controls stand outside the ScrollArea, so they stay in reach however many people are
  // listed.
  return (
    <View style={styles.room}>
      <ChannelHeader
        spaceId={spaceId}
        channel={channel}
        onBack={onBack}
        right={
          isModerator &&
          stage && (
            <HeaderBtn
              icon="hand-left-outline"
              label={t('spaces.stage.requests')}
              badge={hands.length}
              onPress={() => setSheet('hands')}
            />
          )
        }
      />
      <ScrollArea contentContainerStyle={styles.body}>
        <View style={styles.card}>
          {stage && (
            <View style={styles.facts}>
              <StatusPill text={tx('LIVE')} />
              <Text style={styles.plain}>
                {`· ${t('spaces.stage.since', { time: formatTime(stage.startedAt), count: present.length })}`}
              </Text>
            </View>
          )}
          <Text style={styles.topic}>{stage?.topic ?? channel.name}</Text>
          {!stage && (
            <Text style={styles.plain}>
              {t(isModerator ? 'spaces.stage.startHint' : 'spaces.stage.notLive')}
            </Text>
          )}
        </View>
        <SectionLabel role="heading">
          {t('spaces.stage.onStage', { count: speakers.length })}
        </SectionLabel>
        {people(speakers, t('spaces.stage.noSpeakers'))}
        <SectionLabel role="heading">
          {t('spaces.stage.listening', { count: listeners.length })}
        </SectionLabel>
        {people(listeners, t('spaces.stage.noListeners'))}
      </ScrollArea>
      <StageControls
        channel={channel}
        mine={mine?.channelId === channelId ? mine : undefined}
        isLive={Boolean(stage)}
        isModerator={isModerator}
        onStart={() => setSheet('start')}
      />
      {sheet === 'start' && (
        <StartStageSheet channelId={channelId} onClose={() => setSheet(null)} />
      )}
      {sheet === 'hands' && <RaisedHandsSheet hands={hands} onClose={() => setSheet(null)} />}
      {chosen && (
        <StageMemberMenu
          voice={chosen}
          onClose={() => setChosenId(null)}
          onPressUser={onPressUser}
        />
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  room: { flex: 1, backgroundColor: S.bg2 },
  body: { width: '100%', maxWidth: 960, padding: 16, alignSelf: 'center', gap: 12 },
  card: {
    marginBottom: 8,
    padding: 18,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 8,
  },
  facts: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  topic: { color: S.text, fontSize: 22, fontWeight: '700' },
  plain: { flexShrink: 1, color: S.text3, fontSize: 13.5 },
  people: { marginBottom: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
}));
