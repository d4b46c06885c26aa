/*
 * Shows the person's profile as a popover on wide layouts and as a sheet at the bottom on narrow
 * ones. Status and custom text are read from the preferences and changed through setMyStatus of
 * the spaces store, so the head, the status menu and the text editor agree without handing values
 * to each other. The menu keeps only its open state and the editor only its draft. Items that lead
 * to another screen close the popout before they navigate.
 */
import { type Href, router } from 'expo-router';
import { use, useState } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { fadeIn, riseIn, zoomIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { ScrollArea } from '@/ui/ScrollArea';
import { SheetLayer } from '@/ui/SheetLayer';
import { useLayout } from '@/ui/useLayout';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { Ico } from '../kit/Ico';
import { MenuItem } from '../kit/MenuItem';
import { StatusGlyph } from '../kit/StatusGlyph';
import { setString } from '../kit/setString';
import { glass, spacesStyles, useS } from '../kit/tokens';
import { MAX_CUSTOM_STATUS, type OwnStatus, type SpaceUser } from '../model/space';
import { useIsHidden, useMyShownStatus } from '../state/selectors';
import { useSpacesPrefs } from '../state/spacesPrefs';
import { useSpacesStore } from '../state/spacesStore';
import { ProfileBanner } from './ProfileBanner';

/** The person's own profile, where they change their status. */
export function ProfilePopout({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const t = useT();
  const styles = useStyles();
  const { isWide, height } = useLayout();
  // Reads the context directly, because useSafeAreaInsets throws without a provider, while this
  // falls back to 0.
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  const me = useSpacesStore((state) => state.me);
  // Returning null unmounts the parts below, so an open status menu or an unsaved draft is gone
  // when the popout is shown again.
  if (!me || !visible) return null;

  // Returns a handler, so that the call can stand directly in onPress. Closing comes before the
  // push, so the popout doesn't linger above the new screen.
  const leaveFor = (address: Href) => () => {
    onClose();
    router.push(address);
  };
  // Closing waits for setString, so the popout stays open while the copying is still running.
  const copyId = () => setString(me.id, t('spaces.profile.copied')).then(onClose);
  // In a window 800 high, the wide card may be 714 high. It starts 70 above the lower edge, which
  // leaves 16 free at the top; longer content scrolls. The narrow card instead pads its end by the
  // inset, so that its last item stays clear of the system's area.
  const shape = isWide
    ? [styles.beside, { maxHeight: height - 86 }, zoomIn]
    : [styles.bottom, { paddingBottom: insetBelow }, riseIn, lasting(220)];

  return (
    <SheetLayer
      visible
      onClose={onClose}
      label={me.displayName}
      form={isWide ? 'popover' : 'bottom'}
    >
      <MotionView style={[styles.card, shape]}>
        <ScrollArea>
          <Head me={me} />
          <View style={styles.block}>
            <MenuItem
              icon="create-outline"
              label={t('spaces.profile.edit')}
              onPress={leaveFor('/(tabs)/settings')}
            />
            <View style={styles.line} />
            <StatusChoice />
            <CustomStatus />
          </View>
          <View style={styles.block}>
            <MenuItem
              icon="settings-outline"
              label={t('spaces.rail.settings')}
              onPress={leaveFor('/space/preferences')}
            />
            <MenuItem
              icon="finger-print-outline"
              label={t('spaces.profile.copyId')}
              onPress={copyId}
            />
            <MenuItem
              icon="exit-outline"
              label={t('spaces.rail.backToHalu')}
              onPress={leaveFor('/(tabs)/chats')}
            />
          </View>
        </ScrollArea>
      </MotionView>
    </SheetLayer>
  );
}

/**
 * The ground handed to the banner has to equal the card's own background, bg1, or the rings around
 * the avatar and status would stand out. No colour is passed, so the banner takes its tone from
 * the user id.
 */
function Head({ me }: { me: SpaceUser }) {
  const S = useS();
  const styles = useStyles();
  const status = useMyShownStatus();
  const customStatus = useSpacesPrefs((prefs) => prefs.customStatus);

  return (
    <>
      <ProfileBanner
        userId={me.id}
        name={me.displayName}
        avatarUrl={me.avatarUrl}
        status={status}
        activity={customStatus}
        ground={S.bg1}
      />
      <View style={styles.names}>
        <Text numberOfLines={1} style={styles.name}>
          {me.displayName}
        </Text>
        <Text numberOfLines={1} style={styles.said}>
          @{me.username}
        </Text>
      </View>
    </>
  );
}

/**
 * The menu lists the statuses in this order. Each value is also part of a translation key, as in
 * spaces.profile.status_idle, so a new status needs a text of its own and a glyph.
 */
const STATUSES: OwnStatus[] = ['online', 'idle', 'dnd', 'invisible'];

function StatusChoice() {
  const t = useT();
  const S = useS();
  // The stored choice and the shown status are separate values. The closed item displays the shown
  // one, while the tick in the list follows the choice, so the person still sees what they picked
  // if the two differ.
  const myStatus = useSpacesPrefs((prefs) => prefs.myStatus);
  const shownStatus = useMyShownStatus();
  const isHidden = useIsHidden();
  const setMyStatus = useSpacesStore((state) => state.setMyStatus);
  const [isOpen, setOpen] = useState(false);

  return (
    <>
      <MenuItem
        aria-label={`${t('spaces.profile.status')}, ${t(`spaces.profile.status_${shownStatus}`)}`}
        aria-expanded={isOpen}
        icon={<StatusGlyph status={shownStatus} />}
        label={t(`spaces.profile.status_${shownStatus}`)}
        hint={isHidden ? t('spaces.profile.hidden') : undefined}
        right={<Ico name={isOpen ? 'chevron-up' : 'chevron-forward'} size={16} />}
        onPress={() => setOpen(!isOpen)}
      />
      {isOpen && (
        <MotionView role="radiogroup" style={[riseIn, lasting(160)]}>
          {STATUSES.map((status) => (
            <MenuItem
              key={status}
              role="radio"
              aria-checked={status === myStatus}
              icon={<StatusGlyph status={status} />}
              label={t(`spaces.profile.status_${status}`)}
              hint={
                status === 'dnd' || status === 'invisible'
                  ? t(`spaces.profile.hint_${status}`)
                  : undefined
              }
              right={
                status === myStatus && <Ico name="checkmark" size={16} color={S.accentLight} />
              }
              style={status === myStatus && { backgroundColor: S.active }}
              onPress={() => {
                // The second argument is left out on purpose of keeping the custom status: an
                // empty text there would clear it.
                setMyStatus(status);
                setOpen(false);
              }}
            />
          ))}
        </MotionView>
      )}
    </>
  );
}

function CustomStatus() {
  const t = useT();
  const styles = useStyles();
  const myStatus = useSpacesPrefs((prefs) => prefs.myStatus);
  const customStatus = useSpacesPrefs((prefs) => prefs.customStatus);
  const setMyStatus = useSpacesStore((state) => state.setMyStatus);
  // Null means that the editor is closed, while an empty string is an open editor with nothing
  // typed. The check below must therefore compare with null; a test for truth would close the
  // editor once the last letter is deleted.
  const [draft, setDraft] = useState<string | null>(null);

  // Pressing the item copies the stored text into the draft, so editing starts from the current
  // status. Typing then changes the draft alone, and the store hears of it on saving.
  if (draft === null)
    return (
      <MenuItem
        icon="happy-outline"
        label={t(customStatus ? 'spaces.profile.customEdit' : 'spaces.profile.custom')}
        onPress={() => setDraft(customStatus)}
      />
    );

  // Serves the Enter key, the save button and the clear button, which saves an empty text.
  const save = (text: string) => {
    // The status comes first in setMyStatus, so the present one is passed again to change nothing
    // but the text.
    setMyStatus(myStatus, text);
    setDraft(null);
  };
  return (
    <MotionView style={[styles.editor, fadeIn, lasting(140)]}>
      <Field
        autoFocus
        maxLength={MAX_CUSTOM_STATUS}
        placeholder={t('spaces.profile.customPlaceholder')}
        value={draft}
        onChangeText={setDraft}
        onSubmitEditing={() => save(draft)}
      />
      <View style={styles.buttons}>
        {customStatus ? (
          <Button small kind="ghost" title={t('spaces.profile.clear')} onPress={() => save('')} />
        ) : null}
        <Button small title={t('spaces.files.save')} onPress={() => save(draft)} />
      </View>
    </MotionView>
  );
}

/**
 * The offset of 70 in beside is contained in the 86 that the popout subtracts from the window's
 * height, so the two have to change together. In card, flexShrink lets a long profile shrink to
 * the room there is and scroll, and the hidden overflow clips the banner to the rounded corners.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    flexShrink: 1,
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    ...glass.lift,
  },
  beside: { position: 'absolute', left: 80, bottom: 70, width: 320, borderRadius: 12 },
  bottom: { borderTopLeftRadius: 14, borderTopRightRadius: 14 },
  said: { color: S.text2, fontSize: 13.5 },
  names: { paddingHorizontal: 16, paddingTop: 6, paddingBottom: 12 },
  name: { color: S.text, fontSize: 20, fontWeight: '700' },
  block: {
    marginHorizontal: 12,
    marginBottom: 12,
    padding: 6,
    borderRadius: 8,
    backgroundColor: S.bg2,
  },
  line: { height: 1, marginHorizontal: 10, marginVertical: 4, backgroundColor: S.border },
  editor: { padding: 6, gap: 8 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8 },
}));
