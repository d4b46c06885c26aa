/*
 * Shows the preferences in one of two layouts that share their data. On a wide layout, navigation
 * and the current section stand side by side; on a narrow one, the user sees either the list of
 * sections or a single section. The screen holds the chosen section in its state, and `navigation`
 * turns the section table into groups of entries whose handlers set that state. The section
 * components take no props and read and write the preferences themselves.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { Fragment, useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { type Translate, useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { useBackKey } from '@/ui/useBackKey';
import { useLayout } from '@/ui/useLayout';
import { IconBtn } from '../kit/IconBtn';
import { MenuItem } from '../kit/MenuItem';
import { SectionLabel } from '../kit/SectionLabel';
import { Toasts } from '../kit/Toasts';
import { spacesStyles, useS } from '../kit/tokens';
import { Accessibility, Advanced, Appearance, TextMedia, Voice } from './appSections';
import { Group, LinkRow } from './controls';
import { Keybinds } from './Keybinds';
import { offeredSections, PREF_SECTIONS, type PrefSection } from './prefSections';
import { Account, Notifications, openAppSettings, Privacy } from './userSections';

/**
 * Derived from the section table, so a new section there also needs an entry in CONTENTS, or the
 * lookups by this type no longer compile.
 */
type SectionKey = PrefSection['key'];

/**
 * The component for each section key. They are rendered as `<Content />`, so none of them may
 * require props.
 */
const CONTENTS = {
  account: Account,
  privacy: Privacy,
  notifications: Notifications,
  appearance: Appearance,
  accessibility: Accessibility,
  voice: Voice,
  text: TextMedia,
  keybinds: Keybinds,
  advanced: Advanced,
};

/**
 * Leaves the whole screen. It serves the section list and the close button of the wide layout,
 * while the back button of a single section only returns to the list.
 */
const leave = () => goBackOr('/(tabs)/spaces');

/** The preferences of spaces. Every change applies at once. */
export function SpacesPreferencesScreen() {
  const t = useT();
  const { isWide } = useLayout();
  const { section } = useLocalSearchParams<{ section?: string }>();
  // The route's `section` gives just the initial value, and later changes of the parameter don't
  // move the screen. An unknown or absent name finds nothing and leaves `chosen` undefined. That
  // means the list on a narrow layout and 'account' on a wide one. The fallback isn't stored, so
  // narrowing the window without a choice leads to the list.
  const [chosen, choose] = useState(PREF_SECTIONS.find(({ key }) => key === section)?.key);
  const groups = navigation(t, isWide, choose);

  return (
    <>
      <Page>
        {isWide && <Columns groups={groups} shown={chosen ?? 'account'} />}
        {!isWide && chosen && <OneSection shown={chosen} onBack={() => choose(undefined)} />}
        {!isWide && !chosen && <SectionList groups={groups} />}
      </Page>
      <Toasts />
    </>
  );
}

/**
 * One titled block of navigation, used by both layouts.
 */
interface NavGroup {
  title: string;
  /**
   * `key` is a plain string, because the entries that lead out of the screen aren't sections.
   * Their keys must differ from the section keys, as the wide layout marks an entry as current by
   * comparing it with the shown section.
   */
  entries: { key: string; icon: IconName; label: string; hint?: string; onPress: () => void }[];
}

/**
 * Builds the entries for both layouts: user sections, app sections, then the ways out. On a wide
 * layout the app group has six entries, on a narrow one five, because 'keybinds' is left out.
 */
function navigation(t: Translate, isWide: boolean, choose: (key: SectionKey) => void): NavGroup[] {
  // `as const` keeps the two names as literal types, which the text name
  // `spaces.pref.${group}Settings` needs to be checked against the known texts.
  const ofSections = (['user', 'app'] as const).map((group) => ({
    title: t(`spaces.pref.${group}Settings`),
    entries: offeredSections(isWide)
      .filter((section) => section.group === group)
      .map(({ key, icon }) => ({
        key,
        icon,
        label: t(`spaces.pref.nav.${key}`),
        hint: t(`spaces.pref.nav.${key}Hint`),
        // Sets state and leaves the route alone, so moving between sections adds nothing to the
        // navigation history.
        onPress: () => choose(key),
      })),
  }));
  const waysOut: NavGroup['entries'] = [
    {
      key: 'settings',
      icon: 'sliders',
      label: t('spaces.pref.allHalu'),
      hint: t('spaces.pref.allHaluHint'),
      onPress: openAppSettings,
    },
    {
      key: 'chats',
      icon: 'chat',
      label: t('spaces.pref.backToChats'),
      // Goes back to the chats if they are already in the stack, where a push would put a second
      // copy on top.
      onPress: () => router.dismissTo('/(tabs)/chats'),
    },
  ];
  return [...ofSections, { title: 'Halu', entries: waysOut }];
}

/**
 * The narrow layout without a chosen section. `key` is split off from the entry because React
 * takes it separately from the props; the rest matches the props of LinkRow.
 */
function SectionList({ groups }: { groups: NavGroup[] }) {
  const t = useT();
  const styles = useStyles();
  return (
    <>
      <Header title={t('spaces.pref.title')} onBack={leave} />
      <ScrollArea contentContainerStyle={styles.body}>
        {groups.map(({ title, entries }) => (
          <Group key={title} title={title}>
            {entries.map(({ key, ...entry }) => (
              <LinkRow key={key} {...entry} />
            ))}
          </Group>
        ))}
      </ScrollArea>
    </>
  );
}

/**
 * The narrow layout with a chosen section. Header button and back key share `onBack`, so both
 * clear the choice. The back key is bound here, not in the screen, so the binding lasts no longer
 * than the section is shown.
 */
function OneSection({ shown, onBack }: { shown: SectionKey; onBack: () => void }) {
  const t = useT();
  const styles = useStyles();
  const Content = CONTENTS[shown];
  useBackKey(onBack);
  return (
    <>
      <Header title={t(`spaces.pref.nav.${shown}`)} onBack={onBack} />
      <ScrollArea contentContainerStyle={styles.body}>
        <Content />
      </ScrollArea>
    </>
  );
}

function Header({ title, onBack }: { title: string; onBack: () => void }) {
  const t = useT();
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <IconBtn name="arrow-back" label={t('common.back')} onPress={onBack} />
      <Text role="heading" style={[styles.title, styles.rest]}>
        {title}
      </Text>
    </View>
  );
}

/**
 * The wide layout. The scroll area has the section as its key, so choosing another section mounts
 * a new one that starts at the top instead of keeping the old scroll position. Entry hints aren't
 * shown here, only labels.
 */
function Columns({ groups, shown }: { groups: NavGroup[]; shown: SectionKey }) {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const Content = CONTENTS[shown];

  return (
    <View style={styles.columns}>
      <View role="navigation" style={styles.nav}>
        <ScrollArea contentContainerStyle={styles.navEntries}>
          <Text style={[styles.title, styles.indented]}>{t('spaces.pref.title')}</Text>
          {groups.map(({ title, entries }) => (
            <Fragment key={title}>
              <SectionLabel style={[styles.navLabel, styles.indented]}>{title}</SectionLabel>
              {entries.map(({ key, icon, label, onPress }) => (
                <MenuItem
                  key={key}
                  icon={
                    <Icon name={icon} size={18} color={key === shown ? S.accentLight : S.text3} />
                  }
                  label={label}
                  aria-current={key === shown}
                  onPress={onPress}
                  hoverStyle={key === shown ? {} : undefined}
                  style={key === shown && styles.shown}
                />
              ))}
            </Fragment>
          ))}
        </ScrollArea>
      </View>
      <ScrollArea key={shown} contentContainerStyle={[styles.body, styles.content]}>
        <Text role="heading" style={styles.title}>
          {t(`spaces.pref.nav.${shown}`)}
        </Text>
        <Content />
      </ScrollArea>
      <View style={styles.closing}>
        <IconBtn name="close" label={tx('Close settings')} onPress={leave} style={styles.close} />
      </View>
    </View>
  );
}

/**
 * In the wide layout `content` comes after `body`, so its padding of 32 replaces the 16. The side
 * columns take 260 and 88: a window of 1200 leaves 852, in which the content is centred at its
 * limit of 720.
 */
const useStyles = spacesStyles((S) => ({
  header: {
    minHeight: 52,
    paddingHorizontal: 10,
    borderBottomWidth: 1,
    borderColor: S.border,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  title: { color: S.text, fontSize: 19, fontWeight: '700' },
  rest: { flex: 1 },
  body: { padding: 16, paddingBottom: 32, gap: 20 },
  columns: { flex: 1, flexDirection: 'row' },
  nav: { width: 260, backgroundColor: S.bg1 },
  navEntries: { padding: 12, paddingTop: 32 },
  indented: { paddingHorizontal: 10 },
  navLabel: { marginTop: 18, marginBottom: 6 },
  shown: { backgroundColor: S.active },
  content: { width: '100%', maxWidth: 720, alignSelf: 'center', padding: 32 },
  closing: { width: 88, paddingTop: 26, alignItems: 'center' },
  close: { width: 38, height: 38, borderRadius: 19, borderWidth: 1.5, borderColor: S.borderLight },
}));
