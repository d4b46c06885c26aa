/*
 * Presets the shared text field for email addresses and spreads the caller's props last, so they
 * can override the presets; the type excludes the label.
 */
import type { ComponentProps } from 'react';
import { useT } from '@/i18n/translate';
import { TextField } from '@/ui/TextField';

export function EmailField(props: Omit<ComponentProps<typeof TextField>, 'label'>) {
  const t = useT();
  return (
    <TextField
      label={t('auth.email')}
      icon="mail"
      placeholder={t('auth.emailPlaceholder')}
      autoCapitalize="none"
      keyboardType="email-address"
      autoComplete="email"
      {...props}
    />
  );
}
