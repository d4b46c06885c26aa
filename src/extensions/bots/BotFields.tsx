/*
 * Draws the description, commands and mini app address of a bot as text fields. The form belongs
 * to the parent: each edit is passed up and comes back through the props.
 */
import { useT } from '@/i18n/translate';
import { AS_TYPED, TextField } from '@/ui/TextField';
import { type BotTexts, EXAMPLE_COMMANDS } from './botForm';

interface BotFieldsProps {
  form: BotTexts;
  /**
   * Gets just the field that was edited, such as { commands }, so the parent must merge it into
   * the form.
   */
  onChange: (changes: Partial<BotTexts>) => void;
}

/**
 * "as const" keeps 'link' and 'url' as literal types instead of widening them to string.
 */
export const ADDRESS_FIELD = { icon: 'link', inputMode: 'url', ...AS_TYPED } as const;

/** The fields that the forms for new and for existing bots share. */
export function BotFields({ form, onChange }: BotFieldsProps) {
  const t = useT();
  return (
    <>
      <TextField
        label={t('channels.description')}
        icon="edit"
        multiline
        maxLength={512}
        value={form.description}
        onChangeText={(description) => onChange({ description })}
      />
      <TextField
        label={t('bots.commandsLabel')}
        icon="sliders"
        placeholder={EXAMPLE_COMMANDS}
        multiline
        numberOfLines={4}
        autoCapitalize="none"
        value={form.commands}
        onChangeText={(commands) => onChange({ commands })}
      />
      <TextField
        label={t('bots.miniAppUrl')}
        placeholder="https://example.com/app"
        {...ADDRESS_FIELD}
        value={form.miniAppUrl}
        onChangeText={(miniAppUrl) => onChange({ miniAppUrl })}
      />
    </>
  );
}
