/*
 * Lets the user delete a space once its name has been typed, then goes back to the spaces tab.
 */
import { router, useNavigation } from 'expo-router';
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import type { Space } from '../model/space';
import { run } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { SectionPage } from './SectionPage';

export function DeleteSpace({ space: { id, name } }: { space: Space }) {
  const t = useT();
  const styles = useAdminStyles();
  const navigation = useNavigation();
  // Compared with the name exactly, so "books" does not unlock the deletion of "Books". Empty text
  // is ruled out separately, which keeps the button disabled even if the name itself is empty.
  const [typed, setTyped] = useState('');
  const [isDeleting, setDeleting] = useState(false);

  async function remove() {
    setDeleting(true);
    await run((backend) => backend.deleteSpace(id), t('spaces.set.spaceDeleted'));
    // The user may have moved to another screen during the request. The focus check keeps this
    // dismissal from pulling them away from there.
    if (navigation.isFocused()) router.dismissTo('/(tabs)/spaces');
  }

  return (
    <SectionPage>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.deleteNamed', { name })}
      </Text>
      <Text style={styles.muted}>{t('spaces.set.deleteWarning')}</Text>
      <Field label={t('spaces.set.typeName')} value={typed} onChangeText={setTyped} />
      <Button
        title={t('spaces.set.delete')}
        kind="danger"
        disabled={typed === '' || typed !== name}
        style={styles.start}
        loading={isDeleting}
        onPress={remove}
      />
    </SectionPage>
  );
}
