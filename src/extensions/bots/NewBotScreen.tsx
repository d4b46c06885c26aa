/*
 * Lets a person create a bot, or shows a notice in place of the form in a demo session. The texts
 * stay as typed in the form state until `create` has `readNewBot` check them and hands the result
 * to the repository. The token that comes back opens a sheet over the form, and closing that sheet
 * leaves the screen.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { FormToggle } from '@/ui/FormToggle';
import { Note } from '@/ui/flow/Note';
import { goBackOr } from '@/ui/goBackOr';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { Page } from '@/ui/Page';
import { ScreenHeader } from '@/ui/ScreenHeader';
import { ScrollArea } from '@/ui/ScrollArea';
import { AS_TYPED, TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { ErrorLine } from '../forms/ErrorLine';
import { BotFields } from './BotFields';
import { EXAMPLE_COMMANDS, readNewBot } from './botForm';
import { botRepository } from './botRepository';
import { NoBotsInDemo } from './NoBotsInDemo';
import { TokenReveal } from './TokenReveal';

/**
 * The commands start with example lines instead of empty text, so they are sent as real commands
 * unless the person changes them. `start - Say hello` becomes the command `start` with the
 * description `Say hello`.
 */
const EMPTY = {
  name: '',
  username: '',
  description: '',
  commands: EXAMPLE_COMMANDS,
  miniAppUrl: '',
  isPublic: false,
};

const leave = () => goBackOr('/bots');

export function NewBotScreen() {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  return (
    <Page>
      <ScreenHeader title={t('bots.newTitle')} onBack={leave} />
      {isDemo ? <NoBotsInDemo /> : <NewBotForm />}
    </Page>
  );
}

/**
 * Mounted only outside the demo, which keeps the form's state and its request out of a demo
 * session.
 */
function NewBotForm() {
  const t = useT();
  const { type } = useTheme();
  const styles = useStyles();
  const [form, setForm] = useState(EMPTY);
  // Kept in component state and not in a store, so it is gone once the form unmounts.
  const [token, setToken] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { isBusy, runAlone } = useAction();
  const change = (changes: Partial<typeof EMPTY>) => setForm({ ...form, ...changes });

  async function create() {
    setError(null);
    // Either step can throw: `readNewBot` before a request is sent, and the repository when the
    // backend refuses. The token then stays null, and the form keeps its text for another try.
    setToken((await botRepository.create(readNewBot(form))).token);
  }

  // The bot already exists at this point, so the person leaves the form. Pressing the button again
  // there would ask for a second bot with the same username.
  function forgetToken() {
    setToken(null);
    leave();
  }

  return (
    <ScrollArea contentContainerStyle={styles.form}>
      <View style={styles.preview}>
        <EntityAvatar name="" icon="bot" size={76} />
        <Text style={styles.name}>{form.name.trim() || t('bots.newTitle')}</Text>
        {form.username !== '' && (
          <Text style={type.bodyMuted}>{`@${form.username.trim().toLowerCase()}`}</Text>
        )}
      </View>
      <Note>{t('bots.intro')}</Note>
      <TextField
        label={t('channels.name')}
        icon="bot"
        placeholder="Weather"
        maxLength={64}
        value={form.name}
        onChangeText={(name) => change({ name })}
      />
      <TextField
        label={t('bots.usernameLabel')}
        icon="at"
        placeholder="weather_bot"
        maxLength={30}
        {...AS_TYPED}
        value={form.username}
        onChangeText={(username) => change({ username })}
      />
      <BotFields form={form} onChange={change} />
      <FormToggle
        label={t('bots.listPublic')}
        hint={t('bots.listPublicHint')}
        value={form.isPublic}
        onChange={(isPublic) => change({ isPublic })}
      />
      <ErrorLine text={error} />
      <Button
        icon="bot"
        label={t('bots.createBtn')}
        loading={isBusy}
        onPress={() => runAlone(setError, create)}
      />
      {token && <TokenReveal token={token} botName={form.name} onClose={forgetToken} />}
    </ScrollArea>
  );
}

const useStyles = makeStyles((_c, type) => ({
  form: { width: '100%', maxWidth: 640, alignSelf: 'center', gap: 14, padding: 16 },
  preview: { alignItems: 'center', gap: 6, paddingVertical: 8 },
  name: { ...type.h2, textAlign: 'center' },
}));
