/*
 * Draws the top of the contacts list: the title with its buttons, a caption, the search field and
 * the quick actions. The query and the state of the search belong to the parent and come in as
 * props, and typing goes back through onChangeQuery. What shows depends on isSearch: the quick
 * actions give way to results, and the caption changes from the number of people to the progress
 * of the search. A link can also open the screen with the cursor already in the search field.
 */
import { router, useFocusEffect, useLocalSearchParams } from 'expo-router';
import { type ComponentRef, useCallback, useRef } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { IconButton } from '@/ui/IconButton';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { SearchField } from '@/ui/SearchField';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { useLayout } from '@/ui/useLayout';
import { canInvite, inviteFriend } from './inviteFriend';
import { QuickAction } from './QuickAction';

interface ContactsHeaderProps {
  query: string;
  onChangeQuery: (query: string) => void;
  /**
   * Not the same as having a query: text that is too short leaves this false, and the caption then
   * asks for more characters.
   */
  isSearch: boolean;
  searching: boolean;
  /** How many people the list shows. */
  count: number;
}

/** Shown above the people, and scrolls with them. */
export function ContactsHeader(props: ContactsHeaderProps) {
  const { query, onChangeQuery, isSearch, searching, count } = props;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isWide } = useLayout();
  const isDemo = useAuthStore((state) => state.isDemo);
  // Takes the whole props object, since the caption depends on four of its fields.
  const caption = useCaption(props);
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  const { to } = useLocalSearchParams<{ to?: string }>();
  // Runs when the screen gains focus, and again if the parameter changes while it has focus. A
  // plain effect would miss a return to a screen that stayed mounted.
  useFocusEffect(
    useCallback(() => {
      // Clearing the parameter below changes the callback, so the effect runs once more and ends
      // here.
      if (to !== 'search') return;
      input.current?.focus();
      // Remove the parameter, so that the same link works again later.
      router.setParams({ to: undefined });
    }, [to]),
  );

  // The caption text has itself as its key, so each new text mounts afresh and fades in. The
  // Spoken around it stays mounted even when there is no caption.
  return (
    <View style={[styles.header, isWide && styles.wideHeader]}>
      <View>
        <View style={styles.titleLine}>
          <Text role="heading" style={styles.title}>
            {t('contacts.title')}
          </Text>
          {!isDemo && (
            <>
              <IconButton
                icon="search"
                label={t('contacts.discover')}
                onPress={() => router.navigate('/discovery')}
              />
              <IconButton
                icon="qr"
                label={t('contacts.myQr')}
                onPress={() => router.navigate('/qr')}
              />
            </>
          )}
          <IconButton icon="users" label={t('contacts.newGroup')} onPress={startGroup} />
        </View>
        <Spoken style={styles.caption}>
          {!!caption && (
            <MotionView key={caption} style={fadeIn}>
              <Text style={styles.captionText}>{caption}</Text>
            </MotionView>
          )}
        </Spoken>
      </View>
      <View style={styles.searchLine}>
        <SearchField
          inputRef={input}
          value={query}
          onChangeText={onChangeQuery}
          placeholder={t('contacts.search')}
          style={styles.search}
        />
        {searching && <Spinner color={c.accent} />}
      </View>
      {!isSearch && (
        <View style={styles.actions}>
          <QuickAction
            icon="users"
            title={t('contacts.newGroup')}
            body={t('contacts.newGroupBody')}
            onPress={startGroup}
            index={0}
          />
          {canInvite && (
            <QuickAction
              icon="share"
              title={t('contacts.invite')}
              body={t('contacts.inviteBody')}
              onPress={inviteFriend}
              index={1}
            />
          )}
        </View>
      )}
      {isWide && count > 0 && (
        <Eyebrow>{isSearch ? t('contacts.results', { count }) : t('contacts.known')}</Eyebrow>
      )}
    </View>
  );
}

/**
 * Shared by the icon button beside the title and by the quick action, so both lead to the same
 * place.
 */
const startGroup = () => router.navigate('/new-group');

/** Returns a text about the search, or the number of people. */
function useCaption({ query, isSearch, searching, count }: ContactsHeaderProps): string {
  // The order of the checks matters. During a search the count is that of the results, so it must
  // not be shown as the number of contacts. Text made of spaces counts as no query. With no people
  // the caption is empty, and the list shows its own text for that.
  const t = useT();
  if (isSearch) return searching ? t('contacts.searching') : t('contacts.results', { count });
  if (query.trim()) return t('contacts.minChars');
  return count > 0 ? t('contacts.count', { count }) : '';
}

/**
 * The minimum height of the caption keeps one line free while it is empty, so the search field
 * below doesn't jump when a text appears. The 7 at the sides of the wide header equals the margin
 * of a card.
 */
const useStyles = makeStyles((_c, type) => ({
  header: { gap: 16, paddingHorizontal: 20, paddingTop: 14, paddingBottom: 8 },
  /** Aligns the header with the cards. */
  wideHeader: { paddingHorizontal: 7 },
  titleLine: { minHeight: 44, flexDirection: 'row', alignItems: 'center', gap: 2 },
  title: { ...type.title, flex: 1 },
  caption: { minHeight: type.caption.lineHeight },
  captionText: type.caption,
  searchLine: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  search: { flex: 1 },
  actions: { flexDirection: 'row', gap: 12 },
}));
