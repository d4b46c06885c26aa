/*
 * A sheet that edits an existing bot. The form is filled from the bot, with null fields as empty
 * text and the commands as lines, and `readBotChanges` turns it back when the person saves.
 * `onClose` receives true only after the update has succeeded, and false on cancel, so the caller
 * knows whether to reload.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { Sheet } from '@/ui/Sheet';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { ErrorLine } from '../forms/ErrorLine';
import { ADDRESS_FIELD, BotFields } from './BotFields';
import { readBotChanges } from './botForm';
import { type BotInfo, botRepository } from './botRepository';
import { toCommandLines } from './botRules';

export function EditBot({ bot, onClose }: { bot: BotInfo; onClose: (saved: boolean) => void }) {
  const t = useT();
  // The initial value counts only on the first render, so a bot that is reloaded while the sheet
  // is open does not overwrite what was typed.
  const [form, setForm] = useState({
    description: bot.description ?? '',
    commands: toCommandLines(bot.commands),
    miniAppUrl: bot.miniAppUrl ?? '',
    webhookUrl: bot.webhookUrl ?? '',
  });
  const [error, setError] = useState<string | null>(null);
  const { isBusy, runAlone } = useAction();
  // Merges into the form of the current render, so fields that change together belong in one call.
  const change = (changes: Partial<typeof form>) => setForm({ ...form, ...changes });
  const cancel = () => onClose(false);

  async function save() {
    setError(null);
    // `readBotChanges` throws before a request is sent, for example for a webhook address without
    // https. `onClose(true)` is then skipped, and the sheet stays open with the typed text.
    await botRepository.update(bot.userId, readBotChanges(form));
    onClose(true);
  }

  return (
    <Sheet visible scroll title={t('bots.editTitle', { name: bot.name })} onClose={cancel}>
      <BotFields form={form} onChange={change} />
      <TextField
        label={t('bots.webhookUrl')}
        placeholder="https://example.com/halu-hook"
        {...ADDRESS_FIELD}
        value={form.webhookUrl}
        onChangeText={(webhookUrl) => change({ webhookUrl })}
      />
      <ErrorLine text={error} />
      <View style={styles.buttons}>
        <Button label={t('common.cancel')} variant="secondary" size="md" onPress={cancel} />
        <Button
          label={t('common.save')}
          size="md"
          loading={isBusy}
          onPress={() => runAlone(setError, save)}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
});
