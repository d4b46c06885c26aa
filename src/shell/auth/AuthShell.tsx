/*
 * Lays out a sign-in screen around the form it is given, with the brand beside it or above it
 * depending on the window's width. AuthShell passes the same props to one of two layouts, inside a
 * view that makes room for the keyboard. Both layouts build the brand from the same texture, logo
 * and headline, which take their colours from the tone. The wide layout also measures where its
 * pitch begins, to decide whether the floating messages have room. It ignores the top bar and the
 * mobile headline, while the narrow one ignores the panel.
 */
import { type ReactNode, useState } from 'react';
import { KeyboardAvoidingView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { HaluMark } from '@/ui/brand/HaluMark';
import { Hatch } from '@/ui/brand/Hatch';
import { Wordmark } from '@/ui/brand/Wordmark';
import { cubicOut } from '@/ui/motion/curves';
import { riseIn } from '@/ui/motion/entering';
import { animation, lasting, MotionView } from '@/ui/motion/Motion';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { useIsFirstScreen } from '../AfterFirstScreen';
import { Floaters } from './Floaters';
import { fittingSize } from './FormTitle';

interface AuthShellProps {
  headline: string;
  /** Replaces `headline` in a narrow window. */
  mobileHeadline?: string;
  /** Shown below the headline in a wide window. */
  panel: ReactNode;
  /** The colour behind the brand: that of own messages ("pine"), or that of panels ("surface"). */
  tone?: 'pine' | 'surface';
  /** Shown above the brand in a narrow window. */
  topBar?: ReactNode;
  children: ReactNode;
}

/** Shows the brand beside the form, or above it in a narrow window. */
export function AuthShell(props: AuthShellProps) {
  useIsFirstScreen();
  // When this changes, React swaps one layout component for the other and mounts the form anew.
  // State inside the form is lost, such as whether NewPasswordFields shows the characters, while
  // state kept in the screen that renders AuthShell survives.
  const { isWide } = useLayout();
  const styles = useStyles();
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.screen}>
      {isWide ? <TwoPanes {...props} /> : <Stacked {...props} />}
    </KeyboardAvoidingView>
  );
}

/**
 * Each pane has its own scroll area, so a long form scrolls while the brand stays in place.
 */
function TwoPanes({ headline, panel, tone = 'pine', children }: AuthShellProps) {
  const t = useT();
  const styles = useStyles();
  // Each pane gets half the width and brandPane pads 48 on both sides, which leaves width / 2 - 96
  // for the headline, capped at the pitch's maxWidth of 520. With a width of 1000 the room is 404,
  // so the headline shrinks from 58 to about 45.4. With the full 520 it keeps 58.
  const { width } = useLayout();
  const { top, bottom } = useSafeAreaInsets();
  // Starts at 0, so the floating messages stay hidden until onLayout has reported the position. A
  // pitch that begins at 200 lets them appear, and one at 150 keeps them away because they would
  // cover the headline.
  const [pitchTop, setPitchTop] = useState(0);
  const isPine = tone === 'pine';
  const legal = [t('common.copyright'), t('common.privacy'), t('common.terms')].join(' · ');
  return (
    <View style={styles.panes}>
      <View style={[styles.pane, isPine ? styles.pine : [styles.surface, styles.parted]]}>
        <BrandTexture tone={tone} />
        {isPine && pitchTop > FLOATERS_BOTTOM && <Floaters />}
        <ScrollArea
          contentContainerStyle={[
            styles.brandPane,
            { paddingTop: top + 48, paddingBottom: bottom + 40 },
          ]}
        >
          <Brand size={40} tone={tone} />
          <View
            style={styles.pitch}
            onLayout={({ nativeEvent }) => setPitchTop(nativeEvent.layout.y)}
          >
            <Headline text={headline} tone={tone} size={58} room={Math.min(520, width / 2 - 96)} />
            {panel}
          </View>
          <Text style={[styles.legal, isPine && styles.legalOnPine]}>{legal}</Text>
        </ScrollArea>
      </View>
      <View style={styles.pane}>
        <Grain />
        <ScrollArea contentContainerStyle={styles.formPane}>
          <View style={styles.form}>{children}</View>
        </ScrollArea>
      </View>
    </View>
  );
}

function Stacked({ headline, mobileHeadline, tone = 'pine', topBar, children }: AuthShellProps) {
  const styles = useStyles();
  // The headline's room is the width without brandBlock's padding of 24 on each side. A width of
  // 360 leaves 312, which reduces the font size from 36 to about 35.1.
  const { width } = useLayout();
  const { top, bottom } = useSafeAreaInsets();
  return (
    <ScrollArea bounces={false} contentContainerStyle={styles.stack}>
      <View
        style={[
          styles.brandBlock,
          tone === 'pine' ? styles.pine : styles.surface,
          { paddingTop: top + 24 },
        ]}
      >
        <BrandTexture tone={tone} />
        {topBar}
        <Brand size={34} tone={tone} />
        <Headline text={mobileHeadline ?? headline} tone={tone} size={36} room={width - 48} />
      </View>
      <MotionView style={[styles.sheet, { paddingBottom: bottom + 28 }, slideUp]}>
        {children}
      </MotionView>
    </ScrollArea>
  );
}

type Tone = 'pine' | 'surface';

/**
 * Has to come before the other content of its pane, because later siblings are painted over
 * earlier ones.
 */
function BrandTexture({ tone }: { tone: Tone }) {
  const isPine = tone === 'pine';
  return (
    <>
      <Hatch color={isPine ? 'rgba(237,231,217,0.035)' : undefined} />
      <Grain tone={isPine ? 'light' : 'auto'} opacity={0.08} />
    </>
  );
}

/**
 * The wordmark scales with the logo: a size of 40 gives 28, and 34 gives 23.8.
 */
function Brand({ size, tone }: { size: number; tone: Tone }) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.brand}>
      <HaluMark size={size} />
      <Wordmark size={size * 0.7} color={tone === 'pine' ? c.onMine : undefined} />
    </View>
  );
}

interface HeadlineProps {
  text: string;
  tone: Tone;
  /**
   * The largest font size, used when the room allows it.
   */
  size: number;
  /** The available width, into which the longest word has to fit. */
  room: number;
}

function Headline({ text, tone, size, room }: HeadlineProps) {
  const { c, f } = useTheme();
  const fontSize = fittingSize(size, room);
  // Both values derive from the fitted size and not from the requested one, so the lines stay in
  // proportion when the headline shrinks. At 58, Latin text gets a line height of 60.9, and other
  // scripts get 81.2 and no change to the letter spacing.
  const looks =
    f.script === 'latin'
      ? { lineHeight: fontSize * 1.05, letterSpacing: fontSize * -0.031 }
      : { lineHeight: fontSize * 1.4 };
  return (
    <MotionView style={[riseIn, lasting(700)]}>
      <Text
        role="heading"
        style={[
          looks,
          { fontFamily: f.display, fontSize, color: tone === 'pine' ? c.onMine : c.text },
        ]}
      >
        {text}
      </Text>
    </MotionView>
  );
}

/**
 * The percentages refer to the sheet's own height, so it starts one full height below its place,
 * however long the form is.
 */
const slideUp = animation(
  { from: { transform: 'translateY(100%)' }, to: { transform: 'translateY(0%)' } },
  { duration: 200, curve: cubicOut },
);

/** The lower edge of the floating messages, in the language with the longest texts. */
const FLOATERS_BOTTOM = 170;

/**
 * The brandBlock's paddingBottom of 60 and the sheet's marginTop of -30 belong together. The
 * sheet's round corners lie over the brand's colour, and 30 still remain between the headline and
 * the sheet.
 */
const useStyles = makeStyles((c, _type, f) => ({
  screen: { flex: 1, backgroundColor: c.bg },
  pine: { backgroundColor: c.mine },
  surface: { backgroundColor: c.panel },
  brand: { flexDirection: 'row', alignItems: 'center', gap: 12 },

  panes: { flex: 1, flexDirection: 'row' },
  pane: { flex: 1, overflow: 'hidden' },
  parted: { borderRightWidth: 1, borderColor: c.line },
  brandPane: { flexGrow: 1, justifyContent: 'space-between', gap: 32, paddingHorizontal: 48 },
  pitch: { maxWidth: 520, gap: 32 },
  legal: { fontFamily: f.body, fontSize: 13, color: c.faint },
  legalOnPine: { color: 'rgba(244,238,225,0.65)' },
  formPane: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', padding: 48 },
  form: { width: '100%', maxWidth: 420 },

  stack: { flexGrow: 1 },
  brandBlock: {
    minHeight: 232,
    justifyContent: 'space-between',
    gap: 28,
    paddingHorizontal: 24,
    paddingBottom: 60,
  },
  sheet: {
    flexGrow: 1,
    marginTop: -30,
    paddingTop: 28,
    paddingHorizontal: 24,
    borderTopLeftRadius: 30,
    borderTopRightRadius: 30,
    backgroundColor: c.bg,
  },
}));
