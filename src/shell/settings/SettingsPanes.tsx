/*
 * Lays out the settings in two panes and keeps the chosen section as state of the outer component.
 * The list on the left reports a tap through `onChoose`, and the right pane then renders that
 * section's heading and cards. Profile and logout sit in the left pane, so they stay reachable
 * whichever section is shown.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { Screen } from '@/ui/Screen';
import { ScrollArea } from '@/ui/ScrollArea';
import { askToLogOut, useLogOutLabel } from './logOut';
import { ProfileCard } from './ProfileCard';
import { SECTIONS, type SettingsSection } from './sections';

/** The settings in a wide window: the list of sections, with the chosen section beside it. */
export function SettingsPanes() {
  const t = useT();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  // Starts with the first section, so the right pane is never blank. `SECTIONS` must therefore not
  // be empty. The section's key is also the key of the scroll area: another choice mounts a new
  // one, which starts at the top, plays the heading's fade again and drops local state of the
  // previous cards.
  const [chosen, setChosen] = useState<SettingsSection>(SECTIONS[0]);
  // Applied to each pane rather than to their parent, so the left pane's background and border
  // still reach the window's edges.
  const insets = { paddingTop: top, paddingBottom: bottom };

  return (
    <View style={styles.panes}>
      <View style={[styles.left, insets]}>
        <Grain />
        <SectionList chosen={chosen} onChoose={setChosen} />
      </View>
      <Screen style={insets}>
        <ScrollArea key={chosen.key} contentContainerStyle={styles.column}>
          <MotionView style={[styles.heading, fadeIn, lasting(260)]}>
            <Text role="heading" style={styles.name}>
              {t(`settings.sections.${chosen.key}`)}
            </Text>
            <Text style={styles.lede}>{t(`settings.ledes.${chosen.key}`)}</Text>
          </MotionView>
          <chosen.Cards />
        </ScrollArea>
      </Screen>
    </View>
  );
}

interface SectionListProps {
  chosen: SettingsSection;
  onChoose: (section: SettingsSection) => void;
}

/**
 * Choosing is controlled from outside, so this list has no selection state. Logging out is placed
 * outside the `tablist`, because it is an action and has no pane to show.
 */
function SectionList({ chosen, onChoose }: SectionListProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const logOutLabel = useLogOutLabel();
  return (
    <ScrollArea contentContainerStyle={styles.list}>
      <Text role="heading" style={styles.title}>
        {t('settings.title')}
      </Text>
      <ProfileCard />
      <View role="tablist" style={styles.items}>
        {SECTIONS.map((section) => {
          // Comparing by identity works because `chosen` is itself an element of `SECTIONS`, not a
          // copy.
          const isChosen = section === chosen;
          return (
            <Pressy
              key={section.key}
              role="tab"
              aria-selected={isChosen}
              onPress={() => onChoose(section)}
              scaleTo={0.985}
              hoverStyle={!isChosen && styles.hovered}
              style={[styles.item, isChosen && styles.chosen]}
            >
              <Icon name={section.icon} size={19} color={isChosen ? c.accentText : c.faint} />
              <Text style={[styles.label, isChosen && styles.chosenLabel]}>
                {t(`settings.sections.${section.key}`)}
              </Text>
            </Pressy>
          );
        })}
      </View>
      <Pressy onPress={askToLogOut} scaleTo={0.985} hoverStyle={styles.hovered} style={styles.item}>
        <Icon name="logout" size={19} color={c.danger} />
        <Text style={[styles.label, styles.dangerLabel]}>{logOutLabel}</Text>
      </Pressy>
    </ScrollArea>
  );
}

/**
 * Every item has a transparent border of 1, so the chosen one can show its border without shifting
 * the text. `list` and `items` both grow, which pushes the logout button to the bottom when there
 * is space left.
 */
const useStyles = makeStyles((c, type, f) => ({
  panes: { flex: 1, flexDirection: 'row' },
  left: { width: 300, borderRightWidth: 1, borderColor: c.line, backgroundColor: c.panel },
  list: { flexGrow: 1, gap: 16, padding: 16 },
  title: { ...type.title, paddingHorizontal: 4, paddingTop: 4 },
  items: { flexGrow: 1, gap: 2 },
  item: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 13,
    paddingVertical: 6,
    borderRadius: 13,
    borderWidth: 1,
    borderColor: 'transparent',
  },
  hovered: { backgroundColor: c.tint },
  chosen: { backgroundColor: c.raised, borderColor: c.line2 },
  label: { ...type.body, flex: 1, fontFamily: f.medium, color: c.muted },
  chosenLabel: { color: c.text },
  dangerLabel: { color: c.danger },
  column: { width: '100%', maxWidth: 820, alignSelf: 'center', gap: 22, padding: 40 },
  heading: { gap: 6 },
  name: { ...type.title, fontSize: 32, lineHeight: type.title.lineHeight + 3 },
  lede: type.bodyMuted,
}));
