/*
 * Shows one call as a row with two targets: the row itself runs the action given by the parent,
 * and the button beside it calls back directly.
 */
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { NameRow } from '@/ui/list/NameRow';
import { Rise } from '@/ui/motion/Rise';
import { DirectionArrow, PeerAvatar } from './CallMarks';
import { callBack } from './callBack';
import { detailText, kindText } from './historyRules';

interface CallRowProps {
  entry: CallLogEntry;
  index: number;
  isSelected: boolean;
  onPress: () => void;
}

export function CallRow({ entry, index, isSelected, onPress }: CallRowProps) {
  const t = useT();
  const { c } = useTheme();
  const { peerName: name, direction } = entry;
  const isVideo = entry.callType === 'video';
  // The label names the kind of call, which is otherwise shown only by arrow, colour and icon: a
  // missed video call uses the text "calls.missedVideo". The button gives callBack no type, so the
  // entry's own type is used, which matches the icon.
  return (
    <Rise index={index}>
      <NameRow
        picture={<PeerAvatar entry={entry} size={48} />}
        name={name}
        nameColor={direction === 'missed' ? c.danger : undefined}
        mark={<DirectionArrow direction={direction} />}
        detail={detailText(t, entry)}
        label={t('calls.callA11y', { name, kind: kindText(t, entry) })}
        selected={isSelected}
        onPress={onPress}
        beside={
          <IconButton
            icon={isVideo ? 'video' : 'phone'}
            color={c.accentText}
            label={t(isVideo ? 'calls.videoCallPerson' : 'calls.callPerson', { name })}
            onPress={() => callBack(entry)}
          />
        }
      />
    </Rise>
  );
}
