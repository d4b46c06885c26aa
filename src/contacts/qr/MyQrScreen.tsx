/*
 * Displays a person's own QR code, with buttons to scan, share and copy. MyQrScreen decides
 * whether there is a code to show: demo users and accounts without a valid username get a note
 * instead. OwnCode then builds two texts from the username: the content of the QR code, which
 * includes the fingerprint if there is one, and a link without it, which is what gets shared and
 * copied.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import type { AuthUser } from '@/core/auth/authRepository';
import { useAuthStore } from '@/core/auth/authStore';
import { WEB_URL } from '@/core/webUrl';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Card } from '@/ui/flow/Card';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { QrCodeView } from '@/ui/qr/QrCodeView';
import { Spinner } from '@/ui/Spinner';
import { useLoaded } from '@/ui/useLoaded';
import { useCopy } from '../useCopy';
import { fingerprintForUser } from '../verification/contactVerification';
import { buildProfileQr, buildProfileWebLink, USERNAME_RE } from './qrTexts';

/**
 * Used for the code and for the spinner, so that the spinner holds the space in which the code
 * will appear.
 */
const CODE_SIZE = 236;

/** Shows the person's QR code. Others scan it to start a chat and to verify the person's keys. */
export function MyQrScreen() {
  const t = useT();
  // A demo user counts as nobody here and so gets the note. The username must match the pattern
  // that UserLinkScreen also checks before it looks up a name.
  const user = useAuthStore((state) => (state.isDemo ? null : state.user));
  return (
    <FlowScreen title={t('qr.title')}>
      {user?.username && USERNAME_RE.test(user.username) ? (
        <OwnCode user={user} username={user.username} />
      ) : (
        <Note icon="qr">{t('qr.demo')}</Note>
      )}
    </FlowScreen>
  );
}

function OwnCode({ user, username }: { user: AuthUser; username: string }) {
  const t = useT();
  const { c } = useTheme();
  const flow = useFlowStyles();
  const styles = useStyles();
  // Two levels matter here: no object means that the fingerprint is still loading, while an object
  // without a value means that there is none to show. In the second case the code is drawn from
  // the username alone, and the note says so.
  const fingerprint = useLoaded(user.id, fingerprintForUser);
  // Without a web address, the link falls back to the text of a QR code without a fingerprint.
  const link = WEB_URL ? buildProfileWebLink(WEB_URL, username) : buildProfileQr(username);
  const { copied, copy, share } = useCopy(link);
  // With ?? in place of ||, an empty display name would leave the card without a name.
  const name = user.displayName || username;

  return (
    <>
      <Card style={styles.card}>
        <Avatar name={name} size={64} ring />
        <View style={styles.names}>
          <Text numberOfLines={1} style={flow.title}>
            {name}
          </Text>
          <Text style={flow.body}>@{username}</Text>
        </View>
        {fingerprint ? (
          <QrCodeView value={buildProfileQr(username, fingerprint.value)} size={CODE_SIZE} />
        ) : (
          <Spinner color={c.accent} style={styles.waiting} />
        )}
        <Text style={styles.caption}>{t('qr.scanHint')}</Text>
      </Card>
      {fingerprint && (
        <Note icon="shieldCheck" tone="success">
          {t(fingerprint.value ? 'qr.fingerprintNote' : 'qr.plainNote')}
        </Note>
      )}
      <Button label={t('qr.scan')} icon="scan" onPress={() => router.navigate('/qr/scan')} />
      <View style={styles.buttons}>
        <Button
          label={t('qr.shareLink')}
          icon="share"
          variant="secondary"
          onPress={() => share(t('qr.shareText', { link }))}
          style={styles.button}
        />
        <Button
          label={t(copied ? 'verify.copied' : 'qr.copyLink')}
          icon={copied ? 'check' : 'copy'}
          variant="secondary"
          onPress={copy}
          style={styles.button}
        />
      </View>
      <Text selectable style={styles.link}>
        {link}
      </Text>
    </>
  );
}

const useStyles = makeStyles((_c, type, f) => ({
  card: { alignItems: 'center', gap: 14, paddingVertical: 24 },
  names: { alignSelf: 'stretch', gap: 2 },
  waiting: { width: CODE_SIZE, height: CODE_SIZE },
  caption: { ...type.caption, textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  button: { flexGrow: 1, minWidth: '45%' },
  link: { ...type.caption, fontFamily: f.mono, fontSize: 12, textAlign: 'center' },
}));
