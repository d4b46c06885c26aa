import type { ComponentProps } from 'react';
import { useT } from '@/i18n/translate';
import { IconButton } from '@/ui/IconButton';
import { AS_TYPED, TextField } from '@/ui/TextField';

interface PasswordFieldProps extends ComponentProps<typeof TextField> {
  isShown: boolean;
  /** If set, there is a button that shows and hides the characters. */
  onToggle?: () => void;
}

export function PasswordField({ isShown, onToggle, ...props }: PasswordFieldProps) {
  const t = useT();
  return (
    <TextField
      icon="lock"
      secureTextEntry={!isShown}
      // Otherwise, keyboards would learn a password while it is shown.
      {...AS_TYPED}
      right={
        onToggle && (
          <IconButton
            icon={isShown ? 'eyeOff' : 'eye'}
            label={t(isShown ? 'auth.hidePassword' : 'auth.showPassword')}
            onPress={onToggle}
            style={{ marginRight: -10 }}
          />
        )
      }
      {...props}
    />
  );
}
