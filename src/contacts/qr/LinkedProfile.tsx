/*
 * Presents the person behind a link and opens a chat with them on a tap. The button leads through
 * proceed to startChat, which creates the conversation, compares the fingerprint if the link has
 * one, and tells the person the outcome. Then proceed moves on to the chat, provided that this
 * screen still has the focus. On one's own profile, the same button goes to the QR code screen,
 * and nothing is created.
 */
import { router, useNavigation } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { isSignedIn } from '@/core/auth/session';
import { friendlyError } from '@/core/backend';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { t as translate, useT } from '@/i18n/translate';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Card } from '@/ui/flow/Card';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { Ripple } from '@/ui/motion/Ripple';
import { Pill } from '@/ui/Pill';
import { openProfile } from '../openPerson';
import { verifyContactFromQr } from '../verification/contactVerification';

interface LinkedProfileProps {
  ownUserId: string;
  profile: UserSummary;
  /** Fingerprint of the person's keys, if the link has one. */
  fingerprint?: string;
}

export function LinkedProfile(props: LinkedProfileProps) {
  const { ownUserId, profile, fingerprint } = props;
  const t = useT();
  const { c } = useTheme();
  const flow = useFlowStyles();
  const styles = useStyles();
  const navigation = useNavigation();
  const [isStarting, setIsStarting] = useState(false);
  const isOwn = profile.id === ownUserId;

  async function proceed() {
    if (isOwn) return router.replace('/qr');
    setIsStarting(true);
    // There is no id in two cases: after a failure, which the person has just been told about, and
    // if the account changed during the wait, when startChat returns null. Neither opens a chat.
    const id = await startChat(props).catch((error) =>
      notify(t('contacts.startFailed'), friendlyError(error)),
    );
    // If the person has left this screen, this would replace the screen that they are on now.
    if (id && navigation.isFocused()) router.replace({ pathname: '/chat/[id]', params: { id } });
    // Reached after a failure as well, because the error is caught above. Otherwise the button
    // would keep loading and could not be used for another try.
    setIsStarting(false);
  }

  return (
    <>
      <Card style={styles.card}>
        <Ripple size={108} color={c.accentLine}>
          <Avatar name={profile.displayName} size={108} />
        </Ripple>
        <View style={styles.names}>
          <Text role="heading" style={styles.name}>
            {profile.displayName}
          </Text>
          <Text style={flow.body}>@{profile.username}</Text>
        </View>
        {!!profile.about && <Text style={styles.about}>{profile.about}</Text>}
        {fingerprint && (
          <Pill icon="shieldCheck" label={t('ulink.hasFingerprint')} style={styles.pill} />
        )}
      </Card>
      {fingerprint && (
        <Note icon="shieldCheck" tone="success">
          {t('ulink.fingerprintNote', { name: profile.displayName })}
        </Note>
      )}
      <Button
        label={t(isOwn ? 'ulink.thisIsYou' : 'profile.message')}
        icon="chat"
        loading={isStarting}
        onPress={proceed}
      />
      {!isOwn && (
        <Button
          label={t('thread.viewProfile')}
          variant="secondary"
          onPress={() => openProfile(profile.id)}
        />
      )}
    </>
  );
}

/**
 * Creates the chat and verifies the keys. This happens only after a tap, so that merely opening a
 * link stores nothing.
 */
async function startChat({ ownUserId, profile, fingerprint }: LinkedProfileProps) {
  // If this fails, the error goes on to proceed, and the keys are not checked at all.
  const id = await conversationRepository.createDirectConversation(profile.id);
  const result =
    fingerprint &&
    // If the keys can't be checked now, they stay unverified, but the chat still opens.
    (await verifyContactFromQr(ownUserId, profile.id, fingerprint).catch(() => 'unavailable'));
  // The requests take time, in which the person may have signed out or changed accounts. The chat
  // and the result belong to ownUserId, so they must not be shown to somebody else.
  if (!isSignedIn(ownUserId)) return null;
  const name = profile.displayName;
  // Other results, among them 'unavailable' and a link without a fingerprint, pass without a
  // message. A mismatch is announced, but the chat opens all the same.
  if (result === 'verified')
    notify(translate('verify.states.verified'), translate('ulink.verifiedBody', { name }));
  if (result === 'mismatch')
    notify(translate('ulink.mismatch'), translate('ulink.mismatchBody', { name }));
  return id;
}

/**
 * The hidden overflow of card cuts off ripples that spread beyond its edges.
 */
const useStyles = makeStyles((_c, type) => ({
  card: { alignItems: 'center', gap: 14, paddingTop: 36, paddingBottom: 26, overflow: 'hidden' },
  names: { alignSelf: 'stretch', gap: 2, marginTop: 8 },
  name: { ...type.title, textAlign: 'center' },
  about: { ...type.body, textAlign: 'center' },
  pill: { alignSelf: 'center' },
}));
