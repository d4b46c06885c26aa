/*
 * Offers a group's call behind one button whose look and sheet depend on whether a call is
 * running. `useLiveGroupCall` supplies that answer by asking the server repeatedly, and the whole
 * component switches between joining and starting on it. Pressing the button first tries
 * `returnToCallIn`, and the sheet opens only if that reports no call to return to. Rows in the
 * sheet end in `enter`, which joins the known call or places a new one.
 */
import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Note } from '@/ui/flow/Note';
import { IconButton } from '@/ui/IconButton';
import { zoomIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { OnlineDot } from '@/ui/OnlineDot';
import { Sheet } from '@/ui/Sheet';
import { SheetRow } from '@/ui/SheetRow';
import { callRepository, type LiveGroupCall } from './callRepository';
import { useCallStore } from './callStore';
import { joinGroupCall, placeGroupCall, returnToCallIn } from './placeCall';
import type { CallType } from './rules/callRecord';
import { GROUP_CALL_MAX_PARTICIPANTS as max } from './rules/groupTransition';

interface GroupCallButtonProps {
  conversationId: string;
  groupName: string;
  /**
   * Compared with the participant limit. A larger group gets a note in the sheet, but its rows
   * stay usable.
   */
  memberCount: number;
  /** Whether the person may start a call. Every member may join a running one. */
  canStart: boolean;
}

/**
 * While the chat stays in focus, a call started by someone else shows up after about 15 seconds at
 * the latest, plus the time of the request.
 */
const POLL_MS = 15_000;

/** Shows whether the group has a live call, and offers to join it or to start one. */
export function GroupCallButton(props: GroupCallButtonProps) {
  const { conversationId, groupName, memberCount, canStart } = props;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const live = useLiveGroupCall(conversationId);

  // When joining, the rows pass the type of the running call, so a voice call is joined as voice.
  // The person picks the type only for a new call.
  function enter(callType: CallType) {
    setOpen(false);
    const request = { conversationId, groupName, callType };
    // Follows the last answer from the server, the same one that decided which rows the sheet
    // shows.
    if (live) void joinGroupCall({ ...request, callId: live.callId });
    else void placeGroupCall(request, 'groupCall.startFailed');
  }

  // Stands after the hooks, which must run on every render. For someone who may not start calls,
  // the polling goes on without a button, and the button appears once a call is found.
  if (!live && !canStart) return null;
  return (
    <View>
      <IconButton
        icon="phone"
        label={t(live ? 'groupCall.join' : 'groupCall.start')}
        color={live ? c.success : undefined}
        onPress={() => setOpen(!returnToCallIn(conversationId))}
      />
      {live && <MotionView style={[styles.dot, zoomIn]} />}
      <Sheet
        visible={isOpen}
        onClose={() => setOpen(false)}
        title={live ? t('groupCall.joinTitle') : t('groupCall.startTitle', { name: groupName })}
      >
        {live ? (
          <View style={styles.live}>
            <OnlineDot size={12} cutout="transparent" />
            <Text style={styles.liveText}>
              {t(live.callType === 'video' ? 'groupCall.inVideo' : 'groupCall.inVoice', {
                count: live.participantCount,
              })}
            </Text>
          </View>
        ) : (
          <Text style={styles.hint}>{t('groupCall.everyone')}</Text>
        )}
        {memberCount > max && <Note>{t('groupCall.limit', { max, members: memberCount })}</Note>}
        {live ? (
          <SheetRow
            icon={live.callType === 'video' ? 'video' : 'phone'}
            label={t('groupCall.joinNow')}
            onPress={() => enter(live.callType)}
          />
        ) : (
          <View>
            <SheetRow icon="phone" label={t('calls.voice')} onPress={() => enter('voice')} />
            <SheetRow icon="video" label={t('calls.video')} onPress={() => enter('video')} />
          </View>
        )}
      </Sheet>
    </View>
  );
}

/**
 * Polls for the group's running call while the chat is on the screen, and also asks whenever this
 * device's own call changes.
 */
function useLiveGroupCall(conversationId: string): LiveGroupCall | null {
  // Null both before the first answer and when no call is running, so the button offers to start a
  // call until a running one is found.
  const [live, setLive] = useState<LiveGroupCall | null>(null);
  useFocusEffect(
    useCallback(() => {
      // If a request fails, the last result stays.
      const refresh = () =>
        void callRepository.getLiveGroupCall(conversationId).then(setLive, () => {});
      // The interval first fires after a full period, so without this call the button would be out
      // of date for 15 seconds each time the chat gains focus.
      refresh();
      const timer = setInterval(refresh, POLL_MS);
      // The store passes its new and its previous state. Joining changes the id from undefined to
      // a value, and a later change of status counts too, so the button follows without waiting
      // for the timer.
      const unsubscribe = useCallStore.subscribe(({ call }, { call: before }) => {
        // Other changes in the store are ignored, as each would otherwise cost a request.
        if (call?.id !== before?.id || call?.status !== before?.status) refresh();
      });
      // Runs when the chat loses focus, unmounts or gets another id. Without it, old timers and
      // subscriptions would pile up and keep sending requests.
      return () => {
        clearInterval(timer);
        unsubscribe();
      };
    }, [conversationId]),
  );
  return live;
}

const useStyles = makeStyles((c, type) => ({
  dot: {
    position: 'absolute',
    top: 8,
    right: 8,
    width: 8,
    height: 8,
    borderRadius: 4,
    pointerEvents: 'none',
    backgroundColor: c.success,
  },
  live: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 14,
    borderRadius: 16,
    backgroundColor: c.successTint,
  },
  liveText: { ...type.body, flex: 1 },
  hint: { ...type.bodyMuted, paddingHorizontal: 6 },
}));
