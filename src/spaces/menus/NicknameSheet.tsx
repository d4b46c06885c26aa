/*
 * Lets the user change or remove a member's nickname in one space. The text is kept in the form
 * until it is saved or reset, and both go through the store's `run` to the backend before the
 * sheet closes.
 */
import { useState } from 'react';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { Sheet } from '../kit/Sheet';
import { dataOf, memberOf } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface NicknameSheetProps {
  visible: boolean;
  onClose: () => void;
  spaceId: string;
  userId: string;
}

/** Mounts the form at each opening, so that it starts with the member's current nickname. */
export const NicknameSheet = (props: NicknameSheetProps) => props.visible && <Form {...props} />;

function Form({ onClose, spaceId, userId }: NicknameSheetProps) {
  const t = useT();
  const tx = useTx();
  const run = useSpacesStore((state) => state.run);
  // Only the first value fills the field. If the stored nickname changes while the form is open,
  // the typed text stays.
  const stored = useSpacesStore((state) => memberOf(dataOf(state, spaceId), userId)?.nickname);
  const [nickname, setNickname] = useState(stored ?? '');
  const isGone = useIsGone();

  // A late answer must not call `onClose` for a form that is gone. In `SpaceMenuSheet` that would
  // close whichever sheet had been opened in the meantime.
  const close = () => isGone() || onClose();
  // Null removes the nickname.
  const reset = () => run((backend) => backend.setNickname(spaceId, userId, null)).then(close);
  // `close` is chained to the backend call itself, so a rejected change leaves the form open with
  // the typed text.
  const save = () =>
    run(
      (backend) => backend.setNickname(spaceId, userId, nickname).then(close),
      t('spaces.ui.nicknameUpdated'),
    );

  return (
    <Sheet
      visible
      onClose={onClose}
      title={t('spaces.ui.changeNickname')}
      footer={
        <>
          <Button small kind="ghost" title={t('spaces.ui.reset')} onPress={reset} />
          <Button small title={t('common.save')} onPress={save} />
        </>
      }
    >
      <Field
        label={t('spaces.ui.nickname')}
        placeholder={t('spaces.ui.nicknamePh')}
        hint={tx('Nicknames are only visible in this Space.')}
        autoFocus
        maxLength={32}
        value={nickname}
        onChangeText={setNickname}
        onSubmitEditing={save}
      />
    </Sheet>
  );
}
