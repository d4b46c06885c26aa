/*
 * Renders the two password fields that the screens for signing up and for a new password share.
 * The values and their handlers come from the parent, and only the visibility of the characters is
 * kept here. Submitting the first field moves the focus to the second, and submitting that one
 * calls onSubmit.
 */
import { type ComponentRef, type Ref, useRef, useState } from 'react';
import { type TextInput, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { GOES_ON } from '@/ui/TextField';
import { PasswordField } from './PasswordField';
import { PasswordStrength } from './PasswordStrength';
import type { FieldProps } from './useEntries';

interface NewPasswordFieldsProps {
  password: FieldProps;
  confirmation: FieldProps;
  onSubmit: () => void;
  /**
   * Reaches the first of the two fields, so that a parent can move the focus on from the field
   * before it.
   */
  ref?: Ref<ComponentRef<typeof TextInput>>;
}

/** Fields for a new password, which has to be typed twice. */
export function NewPasswordFields({
  password,
  confirmation,
  onSubmit,
  ref,
}: NewPasswordFieldsProps) {
  const t = useT();
  // Shared by both fields. The confirmation has no button of its own and follows the one in the
  // first field.
  const [isShown, setShown] = useState(false);
  const confirmationInput = useRef<ComponentRef<typeof TextInput>>(null);
  return (
    <>
      <View>
        <PasswordField
          {...password}
          {...GOES_ON}
          onSubmitEditing={() => confirmationInput.current?.focus()}
          ref={ref}
          label={t('auth.password')}
          placeholder={t('auth.newPasswordPlaceholder')}
          isShown={isShown}
          onToggle={() => setShown(!isShown)}
          autoComplete="new-password"
        />
        {password.value !== '' && <PasswordStrength password={password.value} />}
      </View>
      <PasswordField
        {...confirmation}
        ref={confirmationInput}
        label={t('auth.confirmPassword')}
        icon="shieldCheck"
        placeholder={t('auth.confirmPlaceholder')}
        isShown={isShown}
        autoComplete="new-password"
        onSubmitEditing={onSubmit}
      />
    </>
  );
}
