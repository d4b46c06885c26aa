/*
 * Lists the kinds of automatic moderation rule for a space and lets the user set up, switch, tune
 * or remove the rule of each kind. The rules come from a loaded list, not from local state: a
 * control sends its change through save or onRemove, and the list is then reloaded to show the
 * result. A kind without a rule offers a button to set it up, and a kind with one shows its toggle
 * and its further controls. Until the list has loaded, only the heading and the introduction
 * appear.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { toggled } from '@/core/toggled';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Chip } from '../kit/Chip';
import { ChipChoice } from '../kit/ChipChoice';
import { Field } from '../kit/Field';
import { Ico, type IcoName } from '../kit/Ico';
import { SectionLabel } from '../kit/SectionLabel';
import { ToggleRow } from '../kit/ToggleRow';
import { useS } from '../kit/tokens';
import { DEFAULT_MENTION_LIMIT, type GuardianKind, type GuardianRule } from '../model/guardian';
import { rankedRoles } from '../model/permissionRules';
import type { Space } from '../model/space';
import { useSpaceData } from '../state/selectors';
import { changeRule, removeRule } from './adminActions';
import { keywordsOf } from './adminRules';
import { useAdminStyles } from './adminStyles';
import { SectionPage } from './SectionPage';
import { useLoadedList } from './useLoadedList';

/**
 * The order here is the order of the cards. Each kind also forms two translation keys,
 * spaces.set.g.<kind> and the same with Desc, so a new kind needs both texts.
 */
const GUARDIAN_KINDS: { kind: GuardianKind; icon: IcoName }[] = [
  { kind: 'keyword', icon: 'text-outline' },
  { kind: 'mention_spam', icon: 'at-outline' },
  { kind: 'invites', icon: 'link-outline' },
  { kind: 'links', icon: 'globe-outline' },
];
/**
 * A stored limit that is not among these values, such as 7, leaves no option with a matching
 * value.
 */
const MENTION_LIMITS = [3, 5, 10, 20].map((value) => ({ value, label: String(value) }));

/**
 * A change is a function of the current rule, not a finished patch, so that an edit which builds
 * on the old value can start from the rule handed to it instead of the one last drawn. The patch
 * holds just the fields to change.
 */
type Save = (change: (now: GuardianRule) => Partial<GuardianRule>) => Promise<void>;

export function Guardian({ space }: { space: Space }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const [rules, reload] = useLoadedList('listGuardianRules', space.id);
  const isPrivate = space.mode === 'private';

  return (
    <SectionPage>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.guardian')}
      </Text>
      <Text
        style={styles.muted}
      >{`${t('spaces.set.guardianIntro')} ${t(isPrivate ? 'spaces.set.privateRules' : 'spaces.set.communityRules')}`}</Text>
      {rules &&
        GUARDIAN_KINDS.map(({ kind, icon }) => {
          // Takes the first rule of the kind, so the card shows one rule even if the list holds
          // several. Undefined means that this kind has not been set up yet.
          const rule = rules.find((one) => one.kind === kind);
          const [name, description] = [t(`spaces.set.g.${kind}`), t(`spaces.set.g.${kind}Desc`)];
          // Serves both to set up and to edit, since it names the rule by space and kind and needs
          // no existing rule. The set-up button passes an empty patch, which leaves the contents
          // of the new rule to changeRule. The reload has to wait for the change, or it could
          // fetch the old list.
          const save: Save = (change) =>
            changeRule({ spaceId: space.id, kind, name }, change, t('spaces.set.ruleSaved')).then(
              reload,
            );
          return (
            <View key={kind} role="group" aria-label={name} style={styles.card}>
              <View style={styles.line}>
                <Ico name={icon} color={S.accentLight} />
                <View style={styles.fill}>
                  {rule ? (
                    <ToggleRow
                      title={name}
                      description={description}
                      value={rule.enabled}
                      onChange={(enabled) => save(() => ({ enabled }))}
                    />
                  ) : (
                    <>
                      <Text style={styles.name}>{name}</Text>
                      <Text style={styles.muted}>{description}</Text>
                    </>
                  )}
                </View>
                {!rule && (
                  <Button title={t('spaces.set.setUp')} small onPress={() => save(() => ({}))} />
                )}
              </View>
              {isPrivate && kind !== 'mention_spam' && (
                <Text style={[styles.muted, { color: S.warning }]}>
                  {t('spaces.set.notInPrivate')}
                </Text>
              )}
              {rule && (
                <RuleControls
                  rule={rule}
                  save={save}
                  onRemove={() => removeRule(rule).then(reload)}
                />
              )}
            </View>
          );
        })}
    </SectionPage>
  );
}

/**
 * Mounted only while the rule exists, so text typed here is lost when the rule is removed. Blocked
 * words appear for keyword rules and the limit for mention_spam rules, while exempt roles and
 * removal are offered for each kind.
 */
function RuleControls({
  rule,
  save,
  onRemove,
}: {
  rule: GuardianRule;
  save: Save;
  onRemove: () => void;
}) {
  const t = useT();
  const styles = useAdminStyles();
  // Shows a chip for each role, chosen or not. A press toggles that role's id in the list of the
  // rule passed to the change, so two quick presses need not both start from the list on the
  // screen.
  const roles = rankedRoles(useSpaceData(rule.spaceId).roles);
  // Undefined means that the field has not been touched. An empty string is a real edit, made by
  // clearing the field.
  const [typed, setTyped] = useState<string>();
  // The ?? operator keeps a cleared field empty, where || would bring the stored words back.
  // Untouched, the keywords ["spam", "scam"] read as "spam, scam". Once the user has typed, the
  // field goes on showing that text, even after a save and a reload.
  const words = typed ?? rule.keywords.join(', ');
  return (
    <>
      {rule.kind === 'keyword' && (
        <>
          <Field
            label={t('spaces.set.blockedWords')}
            placeholder={t('spaces.set.blockedWordsPh')}
            value={words}
            onChangeText={setTyped}
          />
          <Button
            title={t('spaces.set.saveWords')}
            kind="secondary"
            small
            style={styles.start}
            onPress={() => save(() => ({ keywords: keywordsOf(words) }))}
          />
        </>
      )}
      {rule.kind === 'mention_spam' && (
        <ChipChoice
          label={t('spaces.set.maxMentions')}
          options={MENTION_LIMITS}
          value={rule.mentionLimit ?? DEFAULT_MENTION_LIMIT}
          onChange={(mentionLimit) => save(() => ({ mentionLimit }))}
        />
      )}
      <SectionLabel>{t('spaces.set.exemptRoles')}</SectionLabel>
      <View style={styles.wrap}>
        {roles.map(({ id, name }) => (
          <Chip
            key={id}
            role="checkbox"
            label={name}
            chosen={rule.exemptRoleIds.includes(id)}
            onPress={() => save((now) => ({ exemptRoleIds: toggled(now.exemptRoleIds, id) }))}
          />
        ))}
      </View>
      <Button
        title={t('spaces.set.removeRule')}
        kind="ghost"
        small
        style={styles.start}
        onPress={onRemove}
      />
    </>
  );
}
