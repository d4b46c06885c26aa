/*
 * Collects the details of a new channel, creates it and moves on to its screen. The handle follows
 * the name until the person types one, and each handle gets a verdict that drives the hint, its
 * colour and whether the channel can be created. The verdict combines a local check of the form
 * with a question to the backend about availability. The fields are local state, so leaving the
 * screen drops them.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { goBackOr } from '@/ui/goBackOr';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { ListScreen } from '@/ui/list/ListScreen';
import { PrimaryButton } from '@/ui/list/PrimaryButton';
import { ToggleRow } from '@/ui/list/ToggleRow';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spoken } from '@/ui/Spoken';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { useLoaded } from '@/ui/useLoaded';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { isValidHandle, normalizeHandle, suggestHandle } from './channelModel';
import { channelRepository } from './channelRepository';

const TYPING_PAUSE_MS = 300;
/**
 * Leads to the channel list if there is no screen to go back to.
 */
const goBack = () => goBackOr('/channels');

export function NewChannelScreen() {
  const t = useT();
  const { c, type } = useTheme();
  const styles = useGroupStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  const { isBusy, run } = useAction();
  const [name, setName] = useState('');
  /** Null while the handle is suggested from the name. */
  const [typedHandle, setTypedHandle] = useState<string | null>(null);
  const [description, setDescription] = useState('');
  const [isPrivate, setPrivate] = useState(false);

  // An emptied handle field is an empty string, not null, so it stays empty and the suggestion
  // doesn't jump back in. A name of three spaces trims to an empty string, which gives an empty
  // handle without asking for a suggestion.
  const handle = typedHandle ?? (name.trim() && suggestHandle(name));
  const verdict = useHandleVerdict(handle);
  // "Checking" isn't a refusal, so a channel can be created before the answer is in. "Rule" isn't
  // one either, but it means an empty handle, which the button tests separately.
  const isRefused = verdict === 'Invalid' || verdict === 'Taken';
  const hintColour = isRefused ? c.danger : verdict === 'Ok' ? c.success : c.muted;

  // Has to come after all hooks, because React needs the same hooks in the same order on every
  // render.
  if (isDemo)
    return (
      <PlaceholderScreen title={t('channels.new')} reason={t('channels.demo')} onBack={goBack} />
    );

  // Errors aren't caught here. They reach run, which reports them, and the form stays filled in.
  async function create() {
    const visibility = isPrivate ? 'private' : 'public';
    const id = await channelRepository.create({
      name: cleanName(name),
      handle,
      description: description.trim() || null,
      visibility,
    });
    // Replaces the form in the history, so that going back from the new channel doesn't lead to a
    // form that has already been used.
    router.replace({ pathname: '/channels/[id]', params: { id } });
  }

  return (
    <ListScreen title={t('channels.new')} onBack={goBack}>
      <View style={styles.hero}>
        <EntityAvatar name={name} size={84} icon="megaphone" />
      </View>
      <Banner
        icon="info"
        tone="warning"
        text={`${t('channels.notice')} ${t('channels.anonNote')}`}
      />
      <View style={styles.form}>
        <TextField
          label={t('channels.name')}
          icon="megaphone"
          placeholder={t('channels.namePlaceholder')}
          value={name}
          onChangeText={setName}
          maxLength={64}
        />
        <View style={{ gap: 6 }}>
          <TextField
            label={t('channels.handle')}
            icon="at"
            placeholder="handle"
            autoCapitalize="none"
            autoCorrect={false}
            value={handle}
            onChangeText={(text) => setTypedHandle(normalizeHandle(text))}
          />
          <Spoken>
            <MotionView key={verdict} style={fadeIn}>
              <Text style={[type.caption, { color: hintColour }]}>
                {t(`channels.handle${verdict}`)}
              </Text>
            </MotionView>
          </Spoken>
        </View>
        <TextField
          multiline
          label={t('channels.description')}
          placeholder={t('channels.descriptionPlaceholder')}
          value={description}
          onChangeText={setDescription}
          maxLength={1024}
        />
      </View>
      <ToggleRow
        label={t('channels.private')}
        sublabel={t('channels.privateHint')}
        value={isPrivate}
        onChange={setPrivate}
      />
      <PrimaryButton
        label={t('channels.create')}
        icon="megaphone"
        loading={isBusy}
        disabled={!cleanName(name) || !handle || isRefused}
        onPress={() => run('channels.createFailed', create)}
      />
    </ListScreen>
  );
}

/**
 * Stays at "Checking" if the backend can't be reached. Creating the channel then reports the
 * problem.
 */
function useHandleVerdict(handle: string) {
  // A malformed handle is passed as null, so the backend isn't asked about it. The value is
  // undefined until there is an answer, which must be kept apart from false, the answer for a
  // taken handle.
  const isFree = useLoaded(
    isValidHandle(handle) ? handle : null,
    channelRepository.handleAvailable,
    TYPING_PAUSE_MS,
  )?.value;
  // Comes before the check of the form, so that an untouched field shows the neutral rule instead
  // of an error. The returned words also complete translation keys: "Taken" becomes
  // "channels.handleTaken". Renaming one means renaming its text, too.
  if (!handle) return 'Rule';
  if (!isValidHandle(handle)) return 'Invalid';
  if (isFree === undefined) return 'Checking';
  return isFree ? 'Ok' : 'Taken';
}
