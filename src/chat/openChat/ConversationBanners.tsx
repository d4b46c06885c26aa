/*
 * Shows the narrow strips that tell of a chat's timer, its unreadable messages and a running
 * upload. All three are drawn by Banner, which slides in and puts an icon or a spinner before the
 * text. Only the banner for unreadable messages acts: it requests the messages again and keeps
 * track of that request itself.
 */
import { type ReactNode, useState } from 'react';
import { Text } from 'react-native';
import { friendlyError } from '@/core/backend';
import { timerLabel } from '@/core/settings/disappearingTimer';
import { t as translate, useT } from '@/i18n/translate';
import { requestResends } from '@/messages/resendRequests';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { cubicOut } from '@/ui/motion/curves';
import { animation, MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';

/** Shows after which time new messages disappear. */
export function TimerBanner({ seconds }: { seconds: number }) {
  const t = useT();
  return <Banner icon="timer" text={t('thread.timerBanner', { time: timerLabel(t, seconds) })} />;
}

interface UnreadableBannerProps {
  conversationId: string;
  /** How many messages this device could not read. */
  count: number;
}

/** Offers to ask the senders of unreadable messages to send them again. */
export function UnreadableBanner({ conversationId, count }: UnreadableBannerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Goes from idle to busy to asked, or back to idle after a failure. It lives as long as the
  // mounted banner, so a changed count does not bring the button back.
  const [state, setState] = useState<'idle' | 'busy' | 'asked'>('idle');

  // Reaches "asked" when the request has gone through, not when the messages have arrived.
  async function ask() {
    setState('busy');
    try {
      await requestResends(conversationId);
      setState('asked');
    } catch (error) {
      // Makes the button usable again, so the person can retry after the error message.
      setState('idle');
      notify(translate('thread.syncFailed'), friendlyError(error));
    }
  }

  // Without the button, this banner cannot ask twice. React keeps the mounted Banner and only
  // changes its text and children.
  if (state === 'asked') return <Banner icon="lock" text={t('thread.syncAsked')} />;
  // Disables the button while the request runs, so a second press does not start another.
  const isBusy = state === 'busy';
  return (
    <Banner icon="lock" text={t('thread.syncBanner', { count })}>
      <Pressy
        onPress={ask}
        disabled={isBusy}
        aria-busy={isBusy}
        aria-label={t('thread.syncNow')}
        hitSlop={8}
        hoverStyle={styles.hovered}
        style={styles.button}
      >
        {isBusy ? (
          <Spinner size="small" color={c.accentText} />
        ) : (
          <Text style={styles.buttonLabel}>{t('thread.syncNow')}</Text>
        )}
      </Pressy>
    </Banner>
  );
}

/** Shows how far an attachment is that is being sent. */
export function UploadBanner({ status }: { status: string }) {
  // Passes no icon on purpose: the spinner shows that work is going on.
  return <Banner text={status} />;
}

interface BannerProps {
  /** Without an icon, a spinner is shown. */
  icon?: IconName;
  text: string;
  children?: ReactNode;
}

function Banner({ icon, text, children }: BannerProps) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <MotionView style={[styles.banner, slideDown]}>
      {icon ? (
        <Icon name={icon} size={15} color={c.notice} />
      ) : (
        <Spinner size={15} color={c.notice} />
      )}
      <Text style={styles.text}>{text}</Text>
      {children}
    </MotionView>
  );
}

/**
 * Defined once outside the component, so all banners share it and no render creates it anew.
 */
const slideDown = animation(
  {
    from: { opacity: 0, transform: 'translateY(-16px)' },
    to: { opacity: 1, transform: 'translateY(0)' },
  },
  { duration: 220, curve: cubicOut },
);

/**
 * The button's minimum width keeps it from shrinking when the spinner replaces the label. Its
 * minimum height of 28 and the hit slop of 8 above and below give a touch height of 44.
 */
const useStyles = makeStyles((c, type, f) => ({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 8,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: c.line,
    backgroundColor: c.accentTint,
  },
  text: { ...type.caption, flex: 1, color: c.notice },
  button: {
    minHeight: 28,
    minWidth: 76,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 14,
    backgroundColor: c.accentTint2,
  },
  hovered: { backgroundColor: c.accentTint },
  buttonLabel: { ...type.caption, fontFamily: f.semibold, color: c.accentText },
}));
