/*
 * Provides the building blocks of the preference sections: titled cards, notes, switches, radio
 * groups and rows that lead elsewhere. Toggle and Choice are bound to the store by the name of a
 * preference, so a section needs neither state nor handlers for them. Their types allow only names
 * and values that fit together. Titled and LinkRow know nothing of the preferences and take their
 * content or handler from outside.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { type TextKey, useT } from '@/i18n/translate';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Hoverable } from '../kit/Hoverable';
import { SectionLabel } from '../kit/SectionLabel';
import { ToggleRow } from '../kit/ToggleRow';
import { spacesStyles, useS } from '../kit/tokens';
import { type SpacesPrefs, useSpacesPrefs } from '../state/spacesPrefs';

interface GroupProps {
  title: string;
  note?: string;
  children: ReactNode;
}

/**
 * A missing or empty note renders null. The conditional is deliberate in form: `note && …` would
 * leave an empty string directly inside a View, where React Native doesn't accept text.
 */
export function Group({ title, note, children }: GroupProps) {
  const styles = useStyles();
  return (
    <View style={styles.group}>
      <SectionLabel>{title}</SectionLabel>
      <View style={styles.card}>{children}</View>
      {note ? <Note>{note}</Note> : null}
    </View>
  );
}

/**
 * Takes a plain string only, so other elements can't be nested in it. The hook call inside the
 * style is fine because it runs on every render.
 */
export function Note({ children }: { children: string }) {
  return <Text style={useStyles().note}>{children}</Text>;
}

/**
 * Maps each boolean preference to its own name and the others to `never`. Indexing it with all its
 * keys then yields the union of the boolean names: `reduceMotion` stays, while `fontSize`, a
 * number, drops out.
 */
type Switch = { [K in keyof SpacesPrefs]: SpacesPrefs[K] extends boolean ? K : never };
/** Names of the preferences' texts that have a description. */
type Described<Key = TextKey> = Key extends `spaces.pref.${infer Name}Desc` ? Name : never;

/**
 * `pref` selects the stored value and `text` the wording, which may have different names. `text`
 * is accepted only if a matching text ending in 'Desc' exists, since the description is always
 * shown.
 */
export function Toggle({ pref, text }: { pref: Switch[keyof Switch]; text: Described }) {
  const t = useT();
  const value = useSpacesPrefs((prefs) => prefs[pref]);
  const set = useSpacesPrefs((prefs) => prefs.set);
  return (
    <ToggleRow
      title={t(`spaces.pref.${text}`)}
      description={t(`spaces.pref.${text}Desc`)}
      value={value}
      onChange={(isOn) => set(pref, isOn)}
    />
  );
}

/**
 * `Pref` ties the options to the preference: a value that the preference can't hold is a type
 * error at the place of use.
 */
interface ChoiceProps<Pref extends keyof SpacesPrefs> {
  pref: Pref;
  title: string;
  description?: string;
  options: { value: SpacesPrefs[Pref]; label: string; hint?: string }[];
}

/**
 * Draws one radio button per option and stores the value on press. Labels double as React keys, so
 * they must be unique within a group. If the stored value equals none of the options, no button is
 * checked.
 */
export function Choice<Pref extends keyof SpacesPrefs>(props: ChoiceProps<Pref>) {
  const { pref, title, description, options } = props;
  const styles = useStyles();
  // The declared return type keeps the link to `Pref`, so the value has the same type as those in
  // `options` when they are compared.
  const chosen = useSpacesPrefs((prefs): SpacesPrefs[Pref] => prefs[pref]);
  const set = useSpacesPrefs((prefs) => prefs.set);

  return (
    <Titled title={title} description={description}>
      {options.map(({ value, label, hint }) => (
        <Hoverable
          key={label}
          role="radio"
          aria-checked={value === chosen}
          aria-label={label}
          onPress={() => set(pref, value)}
          hoverStyle={value === chosen ? {} : undefined}
          style={[styles.option, hint ? styles.explained : null, value === chosen && styles.chosen]}
        >
          <Text style={styles.optionLabel}>{label}</Text>
          {hint ? <Text style={[styles.note, styles.centred]}>{hint}</Text> : null}
        </Hoverable>
      ))}
    </Titled>
  );
}

/**
 * The title is used twice, as visible text and as the accessible name of the radio group.
 */
interface TitledProps {
  title: string;
  description?: string;
  /** The radio buttons of the group. */
  children: ReactNode;
}

/**
 * Supplies only the frame, so other kinds of radio buttons can use it too, as the theme cards do.
 * The children must carry the role 'radio' and their checked state themselves.
 */
export function Titled({ title, description, children }: TitledProps) {
  const styles = useStyles();
  return (
    <View style={styles.titled}>
      <Text style={styles.title}>{title}</Text>
      {description ? <Note>{description}</Note> : null}
      <View role="radiogroup" aria-label={title} style={styles.options}>
        {children}
      </View>
    </View>
  );
}

interface LinkRowProps {
  icon: IconName;
  label: string;
  hint?: string;
  danger?: boolean;
  onPress: () => void;
}

/**
 * A pressable row for navigation or an action. `danger` changes the colours of icon, tile and
 * label but adds no confirmation; that is up to `onPress`.
 */
export function LinkRow({ icon, label, hint, danger, onPress }: LinkRowProps) {
  const S = useS();
  const styles = useStyles();
  return (
    <Hoverable aria-label={label} onPress={onPress} style={styles.link}>
      <View style={[styles.tile, danger && { backgroundColor: S.dangerTint }]}>
        <Icon name={icon} size={18} color={danger ? S.danger : S.accentLight} />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.title, danger && { color: S.danger }]}>{label}</Text>
        {hint ? <Note>{hint}</Note> : null}
      </View>
      <Icon name="forwardChevron" size={16} color={S.text3} />
    </Hoverable>
  );
}

/**
 * A link's margin of -8 and padding of 8 cancel out, so its icon lines up with the card's other
 * content while the pressable area reaches 8 further on both sides. Options with a hint start from
 * a width of 140: two and the gap need 290, so a third wraps in a row of 300.
 */
const useStyles = spacesStyles((S) => ({
  group: { gap: 8 },
  card: {
    paddingHorizontal: 14,
    paddingVertical: 6,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
  },
  note: { color: S.text3, fontSize: 12.5 },
  titled: { paddingVertical: 10, gap: 2 },
  title: { color: S.text, fontSize: 15, fontWeight: '500' },
  options: { marginTop: 8, flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  option: {
    flexGrow: 1,
    minWidth: 90,
    maxWidth: '100%',
    minHeight: 40,
    padding: 8,
    borderRadius: 8,
    borderWidth: 1.5,
    borderColor: S.borderLight,
    alignItems: 'center',
    justifyContent: 'center',
  },
  explained: { flexBasis: 140 },
  chosen: { borderColor: S.accent, backgroundColor: S.active },
  optionLabel: { color: S.text, fontSize: 14, fontWeight: '500', textAlign: 'center' },
  centred: { textAlign: 'center' },
  link: {
    marginHorizontal: -8,
    padding: 8,
    borderRadius: 6,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  tile: {
    width: 36,
    height: 36,
    borderRadius: 10,
    backgroundColor: S.active,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: 1 },
}));
