/*
 * Collects a name and an optional description, creates a community from them and puts its page in
 * place of the form. The input lives in local state and goes straight to the repository, not
 * through the communities store. In demo mode, a placeholder with the reason takes the place of
 * the form.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Banner } from '@/ui/list/Banner';
import { EntityAvatar } from '@/ui/list/EntityAvatar';
import { ListScreen } from '@/ui/list/ListScreen';
import { PrimaryButton } from '@/ui/list/PrimaryButton';
import { useGroupStyles } from '@/ui/list/useGroupStyles';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { reloadChatList } from '../openChat';
import { PlaceholderScreen } from '../PlaceholderScreen';
import { communityRepository } from './communityRepository';

const goBack = () => goBackOr('/communities');

export function NewCommunityScreen() {
  const t = useT();
  const styles = useGroupStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  const { isBusy, run } = useAction();
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');

  // This return has to stay below all the hooks, since React needs the same hooks in the same
  // order on each render, even if `isDemo` changes.
  if (isDemo)
    return (
      <PlaceholderScreen
        title={t('communities.new')}
        reason={t('communities.demo')}
        onBack={goBack}
      />
    );

  // Each step waits for the one before. If creating fails, the chat list isn't reloaded and the
  // form stays open with its input, while `run` receives the error.
  async function create() {
    // A description of blanks only is sent as null: "  " is trimmed to "", which is falsy.
    const id = await communityRepository.create(cleanName(name), description.trim() || null);
    await reloadChatList();
    // Replaces the form in the history, so that going back from the new community doesn't lead to
    // the completed form.
    router.replace({ pathname: '/communities/[id]', params: { id } });
  }

  return (
    <ListScreen title={t('communities.new')} onBack={goBack}>
      <View style={styles.hero}>
        <EntityAvatar name={name} size={84} icon="grid" />
      </View>
      <Banner icon="megaphone" text={t('communities.newNote')} />
      <View style={styles.form}>
        <TextField
          label={t('channels.name')}
          icon="grid"
          placeholder={t('communities.namePlaceholder')}
          value={name}
          onChangeText={setName}
          maxLength={48}
        />
        <TextField
          multiline
          label={t('channels.description')}
          placeholder={t('communities.descriptionPlaceholder')}
          value={description}
          onChangeText={setDescription}
          maxLength={1024}
        />
      </View>
      <PrimaryButton
        label={t('communities.create')}
        icon="grid"
        loading={isBusy}
        disabled={!cleanName(name)}
        onPress={() => run('communities.createFailed', create)}
      />
    </ListScreen>
  );
}
