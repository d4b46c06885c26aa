import { useState } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { PasswordField } from './PasswordField';
import { PasswordStrength } from './PasswordStrength';
import type { FieldProps } from './useEntries';

interface NewPasswordFieldsProps {
  password: FieldProps;
  confirmation: FieldProps;
  onSubmit: () => void;
}

/** A password is chosen by typing it twice. */
export function NewPasswordFields({ password, confirmation, onSubmit }: NewPasswordFieldsProps) {
  const t = useT();
  const [isShown, setShown] = useState(false);
  return (
    <>
      <View>
        <PasswordField
          {...password}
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
