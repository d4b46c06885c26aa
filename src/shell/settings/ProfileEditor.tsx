/*
 * Edits the display name and the "about" text of the signed-in account. Typing changes only local
 * drafts, and nothing reaches the auth store until Save is pressed. A successful save closes the
 * editor through `onDone`, while a failed one leaves it open with the drafts intact.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Note } from '@/ui/flow/Note';
import { TextField } from '@/ui/TextField';

/**
 * The fields enforce both limits while typing, so `save` doesn't check lengths again.
 */
const MAX_NAME = 64;
const MAX_ABOUT = 280;

interface ProfileEditorProps {
  /** The name for the avatar while the name field is empty. */
  shownName: string;
  /**
   * Called after a successful save and also on cancel, so it doesn't tell the caller whether
   * anything changed.
   */
  onDone: () => void;
}

/** Starts with the current profile each time its sheet opens. */
export function ProfileEditor({ shownName, onDone }: ProfileEditorProps) {
  const t = useT();
  const user = useAuthStore((state) => state.user);
  const updateProfile = useAuthStore((state) => state.updateProfile);
  // The store value is read only on mount. A later change of the user in the store doesn't
  // overwrite what is being typed.
  const [displayName, setDisplayName] = useState(user?.displayName ?? '');
  const [about, setAbout] = useState(user?.about ?? '');
  const [isSaving, setSaving] = useState(false);

  async function save() {
    // Checks the cleaned name, not the raw text. If nothing is left, no request is sent and the
    // button never starts loading.
    const name = cleanName(displayName);
    if (!name)
      return notify(t('settings.profile.nameRequired'), t('settings.profile.nameRequiredBody'));
    setSaving(true);
    const { success, error } = await updateProfile({ displayName: name, about });
    setSaving(false);
    if (success) onDone();
    else notify(t('settings.profile.saveFailed'), error);
  }

  return (
    <>
      <Avatar name={displayName.trim() || shownName} size={72} style={styles.avatar} />
      <TextField
        label={t('settings.profile.name')}
        icon="user"
        value={displayName}
        onChangeText={setDisplayName}
        maxLength={MAX_NAME}
      />
      <TextField
        label={t('settings.profile.about')}
        icon="edit"
        value={about}
        onChangeText={setAbout}
        placeholder={t('settings.profile.aboutPlaceholder')}
        maxLength={MAX_ABOUT}
        multiline
      />
      <Note icon="eye">{t('settings.profile.visible')}</Note>
      <Button label={t('common.save')} loading={isSaving} onPress={save} />
      <Button label={t('common.cancel')} variant="ghost" onPress={onDone} />
    </>
  );
}

const styles = StyleSheet.create({
  avatar: { alignSelf: 'center' },
});
