/*
 * Holds the sheets of a stage: one to start it with a topic, one to answer raised hands and one
 * with a moderator's actions for a member. Starting goes through the store's run, the moderation
 * of members through moderateVoice. The lists and labels come from voice states passed in as
 * props, so they change when the parent passes new ones and not at the press itself.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import type { VoiceModeration } from '../backend/spacesBackend';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { MenuItem } from '../kit/MenuItem';
import { Sheet } from '../kit/Sheet';
import { spacesStyles } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import { closeThen } from '../menus/closeThen';
import type { VoiceState } from '../model/voice';
import { useSpacesStore } from '../state/spacesStore';
import { moderateVoice } from './moderateVoice';

export function StartStageSheet({
  channelId,
  onClose,
}: {
  channelId: string;
  onClose: () => void;
}) {
  const t = useT();
  const tx = useTx();
  const run = useSpacesStore((state) => state.run);
  const joinVoice = useSpacesStore((state) => state.joinVoice);
  const [topic, setTopic] = useState('');
  const [isStarting, setStarting] = useState(false);
  // Asked after the awaits below, when the sheet may have been closed already.
  const isGone = useIsGone();

  async function start() {
    // The keyboard's submit key calls this too and passes by the button's disabled state, so an
    // empty topic and a second start are stopped here. A topic of spaces alone counts as empty.
    if (!topic.trim() || isStarting) return;
    setStarting(true);
    // The person may have been disconnected while typing.
    await joinVoice(channelId);
    // Waits for joining to finish first, so the stage is started by someone who is in the room.
    await run((backend) => backend.startStage(channelId, topic), t('spaces.stage.live'));
    // The parent may show another sheet by now, and a late onClose would close that one instead.
    if (!isGone()) onClose();
  }

  return (
    <Sheet
      visible
      onClose={onClose}
      title={t('spaces.stage.startTitle')}
      footer={
        <Button
          small
          title={t('spaces.stage.start')}
          disabled={!topic.trim()}
          loading={isStarting}
          onPress={start}
        />
      }
    >
      <Field
        label={t('spaces.stage.topic')}
        placeholder={t('spaces.stage.topicPh')}
        hint={tx('Everyone in the Space can see the topic. Speakers are invited by moderators.')}
        autoFocus
        maxLength={120}
        value={topic}
        onChangeText={setTopic}
        onSubmitEditing={start}
      />
    </Sheet>
  );
}

/**
 * Stays open after an answer, so several hands can be dealt with in a row. A row goes away once
 * its person is no longer in hands; when none is left, a text says so.
 */
export function RaisedHandsSheet({ hands, onClose }: { hands: VoiceState[]; onClose: () => void }) {
  const t = useT();
  const styles = useStyles();

  return (
    <Sheet visible onClose={onClose} title={t('spaces.stage.raisedHands', { count: hands.length })}>
      {hands.map((voice) => (
        <RaisedHand key={voice.userId} voice={voice} />
      ))}
      {hands.length === 0 && <Text style={styles.none}>{t('spaces.stage.noHands')}</Text>}
    </Sheet>
  );
}

/**
 * Inviting sends suppress: false, which makes the person a speaker. Dismissing sends suppress:
 * true, which keeps them in the audience.
 */
function RaisedHand({ voice }: { voice: VoiceState }) {
  const t = useT();
  const styles = useStyles();
  const { name } = useMemberDisplay(voice.spaceId, voice.userId);

  return (
    <View style={styles.hand}>
      <MemberAvatar spaceId={voice.spaceId} userId={voice.userId} size={34} />
      <Text numberOfLines={1} style={styles.name}>
        {name}
      </Text>
      <Button
        small
        kind="success"
        title={t('spaces.stage.invite')}
        onPress={() => moderateVoice(voice, { suppress: false })}
      />
      <Button
        small
        kind="secondary"
        title={t('spaces.stage.dismiss')}
        onPress={() => moderateVoice(voice, { suppress: true })}
      />
    </View>
  );
}

interface StageMemberMenuProps {
  voice: VoiceState;
  onClose: () => void;
  onPressUser: (userId: string) => void;
}

/** A moderator's actions for a speaker or listener of a stage. */
export function StageMemberMenu({ voice, onClose, onPressUser }: StageMemberMenuProps) {
  const t = useT();
  const { name } = useMemberDisplay(voice.spaceId, voice.userId);
  // Builds a press handler for one action. The action is made during the render, so the mute item
  // sends the opposite of the serverMute that its label was chosen by.
  const act = (action: VoiceModeration) => () => {
    // The menu does not wait for the answer and closes at once.
    void moderateVoice(voice, action);
    onClose();
  };

  // Muting is offered for speakers only. Removal is sent as a move to no channel, moveTo: null.
  // The profile item sends nothing to the backend, so it does not use act.
  return (
    <Sheet visible onClose={onClose} title={name}>
      {voice.suppress ? (
        <MenuItem
          icon="arrow-up-circle-outline"
          label={t('spaces.stage.inviteSpeak')}
          onPress={act({ suppress: false })}
        />
      ) : (
        <>
          <MenuItem
            icon="arrow-down-circle-outline"
            label={t('spaces.stage.moveToAudience')}
            onPress={act({ suppress: true })}
          />
          <MenuItem
            icon="mic-off-outline"
            label={t(voice.serverMute ? 'call.unmute' : 'call.mute')}
            onPress={act({ serverMute: !voice.serverMute })}
          />
        </>
      )}
      <MenuItem
        icon="person-outline"
        label={t('spaces.stage.viewProfile')}
        onPress={() => closeThen(onClose, () => onPressUser(voice.userId))}
      />
      <MenuItem
        danger
        icon="log-out-outline"
        label={t('spaces.stage.remove')}
        onPress={act({ moveTo: null })}
      />
    </Sheet>
  );
}

const useStyles = spacesStyles((S) => ({
  none: { paddingVertical: 12, color: S.text3, fontSize: 14 },
  hand: { paddingVertical: 6, flexDirection: 'row', alignItems: 'center', gap: 8 },
  name: { flex: 1, color: S.text, fontSize: 15, fontWeight: '500' },
}));
