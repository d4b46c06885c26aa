/*
 * The card for one of the person's own bots, with its public switch, its command count and the
 * buttons that act on it. The card keeps no copy of the bot: after a change it calls `onChanged`
 * and shows whatever `bot` the parent passes next. The switch, the new token and the deletion
 * share one `runAlone`, while editing happens in a sheet that has its own.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useStartChat } from '@/contacts/useStartChat';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/confirmAction';
import { Panel } from '@/ui/Panel';
import { Pill } from '@/ui/Pill';
import { Toggle } from '@/ui/Toggle';
import { useAction } from '@/ui/useAction';
import { BotRow } from './BotRow';
import { type BotInfo, botRepository } from './botRepository';
import { EditBot } from './EditBot';
import { TokenReveal } from './TokenReveal';

const SMALL = { size: 'sm', variant: 'secondary' } as const;

export function OwnBotCard({ bot, onChanged }: { bot: BotInfo; onChanged: () => void }) {
  const t = useT();
  const { type } = useTheme();
  const { startChat } = useStartChat();
  const [isEdited, setEdited] = useState(false);
  // Set after the token was replaced, and cleared when its sheet is closed. The card keeps it
  // nowhere else.
  const [token, setToken] = useState<string | null>(null);
  const { runAlone } = useAction();
  const { userId, name } = bot;

  // The switch shows `bot.isPublic` and not the tap, so its value changes only when the reload
  // that `onChanged` starts has delivered the bot again.
  async function setPublic(isPublic: boolean) {
    await botRepository.update(userId, { isPublic });
    onChanged();
  }

  // Does not call `onChanged`, because `BotInfo` holds no token and the card would look the same.
  // If the person declines, no request is sent and the current token stays.
  async function replaceToken() {
    if (await confirmAction(t('bots.rotateTitle'), t('bots.rotateBody'), t('bots.rotate'), true))
      setToken(await botRepository.rotateToken(userId));
  }

  // The repository may need several requests for this and resolves after the last one, so the list
  // is not reloaded while the deletion is still going on.
  async function remove() {
    const title = t('bots.deleteTitle', { name });
    if (!(await confirmAction(title, t('bots.deleteBody'), t('common.delete'), true))) return;
    await botRepository.remove(userId);
    onChanged();
  }

  // Unmounts the sheet in both cases, so the next edit starts from the current bot and not from
  // text that was typed and cancelled. Only a saved edit needs a reload.
  function endEdit(isSaved: boolean) {
    setEdited(false);
    if (isSaved) onChanged();
  }

  return (
    <Panel style={styles.card}>
      <BotRow bot={bot}>
        <Text style={type.caption}>{t('bots.public')}</Text>
        <Toggle
          label={t('bots.public')}
          value={bot.isPublic}
          onValueChange={(isPublic) => runAlone('bots.failed', () => setPublic(isPublic))}
        />
      </BotRow>
      <View style={styles.line}>
        <Pill icon="sliders" label={t('bots.commands', { count: bot.commands.length })} />
        {bot.miniAppUrl && <Pill icon="grid" tone="brass" label={t('bots.miniApp')} />}
      </View>
      <View style={styles.line}>
        <Button
          {...SMALL}
          icon="chat"
          label={t('bots.openChat')}
          onPress={() => startChat({ id: userId })}
        />
        <Button {...SMALL} icon="edit" label={t('bots.edit')} onPress={() => setEdited(true)} />
        <Button
          {...SMALL}
          icon="key"
          label={t('bots.newToken')}
          onPress={() => runAlone('bots.failed', replaceToken)}
        />
        <Button
          size="sm"
          variant="dangerSoft"
          icon="trash"
          label={t('common.delete')}
          onPress={() => runAlone('bots.failed', remove)}
        />
      </View>
      {isEdited && <EditBot bot={bot} onClose={endEdit} />}
      {token && <TokenReveal token={token} botName={name} onClose={() => setToken(null)} />}
    </Panel>
  );
}

const styles = StyleSheet.create({
  card: { gap: 12, paddingVertical: 16, paddingHorizontal: 16 },
  line: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
