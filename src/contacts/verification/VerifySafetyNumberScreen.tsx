/*
 * Lets a person compare a contact's safety number and mark it as verified or take the mark back.
 * The address gives only the user id, from which the name and the number are loaded separately.
 * The parts of the screen are built once as elements and then arranged in one of two layouts,
 * depending on the width. Parts that need the number stay away until there is one.
 */
import { useLocalSearchParams } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Eyebrow } from '@/ui/Eyebrow';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { useLoaded } from '@/ui/useLoaded';
import { findPerson } from '../findPerson';
import { useCopy } from '../useCopy';
import { Fingerprint } from './Fingerprint';
import { NumberGrid } from './NumberGrid';
import { Pair } from './Pair';
import { StatusCard } from './StatusCard';
import { useSafetyNumber } from './useSafetyNumber';

/**
 * Names the chat list as the place to go if there is no screen to go back to, for example after
 * opening a link directly.
 */
const goBack = () => goBackOr('/(tabs)/chats');

/** Two people compare their safety number here, to check that nobody intercepts their messages. */
export function VerifySafetyNumberScreen() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // The id can be missing from the address, so everything below has to cope with undefined.
  const { userId } = useLocalSearchParams<{ userId?: string }>();
  // The name comes from the profile, because a link could show a stranger's number under a friend's
  // name.
  const person = useLoaded(userId ?? null, findPerson);
  // The general wording covers loading, a failed lookup and an empty name alike.
  const name = person?.value?.displayName || t('verify.thisContact');
  const firstName = name.split(' ')[0];
  const { state, explanation, number, toggleVerified } = useSafetyNumber(userId, name);
  // Hooks must run on every render, so the empty text stands in until there is a number. It is
  // never copied, because the buttons are absent or disabled until then.
  const { copied, copy, share } = useCopy(number ?? '');
  // All other states, including `loading` and `changed`, look unverified here. The status card
  // tells them apart.
  const isVerified = state === 'verified';
  // Where there is no share sheet, the bare number is copied instead of this sentence, and the
  // copy button shows the confirmation.
  const shareNumber = () => share(t('verify.shareText', { number }));

  const pair = <Pair name={name} size={isWide ? 54 : 44} isVerified={isVerified} />;
  // The picture and the comparison below depend on the number alone, not on the state. They
  // therefore stay visible when the state is `changed`, which is when people need to compare
  // again.
  const picture = number && <Fingerprint number={number} size={isWide ? 220 : 150} />;
  const headline = (
    <Text role="heading" style={isWide ? styles.wideHeadline : styles.headline}>
      {t('verify.headline', { name: firstName })}
    </Text>
  );
  const status = <StatusCard state={state} explanation={explanation} />;
  // Twelve groups make three rows of four or four rows of three. The same handler sets and clears
  // the mark, so the label has to tell which of the two a press will do.
  const comparison = number && (
    <>
      <NumberGrid number={number} perRow={isWide ? 4 : 3} />
      <View style={isWide && styles.markLine}>
        <Button
          label={t(isVerified ? 'verify.verifiedBtn' : 'verify.markVerified')}
          icon={isVerified ? 'shieldCheck' : undefined}
          variant={isVerified ? 'sage' : 'primary'}
          onPress={toggleVerified}
        />
        {isWide && (
          <Text style={styles.markHint}>
            {t(isVerified ? 'verify.clearHint' : 'verify.onlyIfMatch')}
          </Text>
        )}
      </View>
      <Button
        label={t(copied ? 'verify.copied' : 'verify.copy')}
        icon={copied ? 'check' : 'copy'}
        variant="secondary"
        onPress={copy}
      />
    </>
  );

  // This branch must stay below all hooks, so that their order is the same in both layouts. When
  // the width crosses the limit, React replaces the whole layout, but the state of the hooks above
  // survives, because it belongs to this component.
  if (!isWide)
    return (
      <FlowScreen
        title={t('verify.title')}
        onBack={goBack}
        right={
          <IconButton
            icon="share"
            label={t('verify.share')}
            disabled={!number}
            onPress={shareNumber}
          />
        }
      >
        {pair}
        {headline}
        {status}
        {picture}
        {comparison}
        <HowItWorks />
      </FlowScreen>
    );
  // The wide layout puts the picture beside the texts. Its share button is missing until there is
  // a number, whereas the narrow one is shown disabled.
  return (
    <Page>
      <View style={styles.topRow}>
        <Button
          label={t('verify.backTo', { name: firstName })}
          icon="back"
          variant="ghost"
          size="md"
          onPress={goBack}
        />
        {number && (
          <Button
            label={t('verify.share')}
            icon="share"
            variant="ghost"
            size="md"
            onPress={shareNumber}
          />
        )}
      </View>
      <ScrollArea contentContainerStyle={styles.columns}>
        <View style={styles.left}>
          {pair}
          {picture}
        </View>
        <View style={styles.right}>
          <View style={styles.opening}>
            <Eyebrow>{t('verify.eyebrow')}</Eyebrow>
            {headline}
            <Text style={styles.lede}>{t('verify.lede')}</Text>
          </View>
          {status}
          {comparison}
          <HowItWorks />
        </View>
      </ScrollArea>
    </Page>
  );
}

function HowItWorks() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.how}>
      <Icon name="key" size={18} color={c.accentText} />
      <View style={styles.howTexts}>
        <Text style={styles.howTitle}>{t('verify.howTitle')}</Text>
        <Text style={styles.howBody}>{t('verify.howBody')}</Text>
      </View>
    </View>
  );
}

/**
 * The columns need 380 + 40 + 380 + 2 × 24 = 848 in width to stand side by side. With less, the
 * right one wraps below the left one.
 */
const useStyles = makeStyles((c, type, f) => ({
  headline: { ...type.h2, textAlign: 'center' },
  wideHeadline: type.hero,
  topRow: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    padding: 16,
    paddingHorizontal: 24,
  },
  columns: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 40,
    paddingHorizontal: 24,
    paddingBottom: 32,
  },
  left: { width: 380, gap: 32 },
  right: { flex: 1, minWidth: 380, maxWidth: 540, gap: 14 },
  opening: { gap: 8 },
  lede: { ...type.body, color: c.muted },
  markLine: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  markHint: { ...type.caption, flex: 1 },
  how: { flexDirection: 'row', gap: 12, padding: 14, borderRadius: 18, backgroundColor: c.tint },
  howTexts: { flex: 1, gap: 4 },
  howTitle: { ...type.label, fontFamily: f.semibold, color: c.text },
  howBody: type.caption,
}));
