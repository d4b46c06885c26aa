/*
 * Guides the person through creating a space and enters it afterwards. The choices of the three
 * steps are kept in the state of the screen, so they survive going back and forth. Choosing a
 * template moves on by itself and presets the mode, which the second step can change. The last
 * step sends everything to the backend in one call, so nothing has been created if the person
 * closes the screen before that.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { EmptyArt } from '@/ui/art/EmptyArt';
import { goBackOr } from '@/ui/goBackOr';
import { Page } from '@/ui/Page';
import { ScrollArea } from '@/ui/ScrollArea';
import { AccentChoice } from '../kit/AccentChoice';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { IconBtn } from '../kit/IconBtn';
import { SpaceIcon } from '../kit/SpaceIcon';
import { Toasts } from '../kit/Toasts';
import { spacesStyles } from '../kit/tokens';
import type { SpaceMode } from '../model/space';
import { SPACE_ACCENTS, type SpaceTemplate } from '../model/templates';
import { useSpacesStore } from '../state/spacesStore';
import { ModeChoice } from './ModeChoice';
import { TemplateChoice } from './TemplateChoice';
import { useEnterSpace } from './useEnterSpace';

/**
 * The index is the value of `step`, so the order must match the conditions in the JSX. The marks
 * at the top are drawn from this list as well. `as const` keeps the translation keys as literal
 * types.
 */
const STEPS = [
  { title: 'spaces.create.title', sub: 'spaces.create.sub' },
  { title: 'spaces.create.whoTitle', sub: 'spaces.create.whoSub' },
  { title: 'spaces.create.customTitle', sub: 'spaces.create.customSub' },
] as const;

/**
 * Compared with the length after `cleanName`, not with that of the typed text.
 */
const MIN_NAME_LENGTH = 2;

/** Creates a space in three steps: template, private or community, and name. */
export function CreateSpaceScreen() {
  const t = useT();
  const styles = useStyles();
  // Takes the part before the first space, so "Sam Lee" gives "Sam". Undefined as long as the
  // store has no `me`.
  const firstName = useSpacesStore(({ me }) => me?.displayName.split(' ')[0]);
  const ready = useSpacesStore((state) => state.ready);
  const enterSpace = useEnterSpace();
  const [step, setStep] = useState<0 | 1 | 2>(0);
  const [templateId, setTemplateId] = useState('friends');
  const [mode, setMode] = useState<SpaceMode>('private');
  // Undefined means that nothing has been typed yet, so the suggested name can still change when
  // `me` arrives.
  const [typedName, setName] = useState<string>();
  const [accent, setAccent] = useState<string>(SPACE_ACCENTS[0]);
  const [isCreating, setCreating] = useState(false);

  // Uses `??` and not `||`, because a cleared field is an empty string and must stay empty. With
  // `||` the suggestion would jump back in while the person is deleting it.
  const name =
    typedName ??
    (firstName ? t('spaces.create.defaultName', { name: firstName }) : t('spaces.create.mySpace'));
  const canCreate = ready && !isCreating && cleanName(name).length >= MIN_NAME_LENGTH;

  // Overwrites the mode with the template's default. Going back and choosing a template again
  // therefore discards a mode that was picked in the second step.
  function chooseTemplate({ id, defaultMode }: SpaceTemplate) {
    setTemplateId(id);
    setMode(defaultMode);
    setStep(1);
  }

  async function create() {
    // Needed besides the disabled button, because submitting from the keyboard calls `create`
    // directly. It also stops a second submission once `isCreating` has been rendered.
    if (!canCreate) return;
    setCreating(true);
    const { run, applyDefaultNotify } = useSpacesStore.getState();
    const space = await run(
      (backend) => backend.createSpace({ name, mode, templateId, accent }),
      t('spaces.create.created'),
    );
    // Without a space the person stays on the last step, with the name and colour still filled in,
    // and can try again.
    if (space) {
      // Awaited first, so that the default notification setting has been handled before the space
      // is entered.
      await applyDefaultNotify(space.id);
      await enterSpace(space.id);
    }
    setCreating(false);
  }

  // The key on the scroll area remounts it for each step, so a new step starts at the top and not
  // at the previous scroll position. Back goes one step at a time: from 2 to 1, and from 1 to 0.
  return (
    <>
      <Page>
        <View style={styles.bar}>
          <View style={styles.corner}>
            {step > 0 && (
              <IconBtn
                name="arrow-back"
                label={t('common.back')}
                onPress={() => setStep(step === 2 ? 1 : 0)}
              />
            )}
          </View>
          <View style={styles.marks}>
            {STEPS.map(({ title }, index) => (
              <View key={title} style={[styles.mark, index <= step && styles.reached]} />
            ))}
          </View>
          <IconBtn
            name="close"
            label={t('common.close')}
            onPress={() => goBackOr('/(tabs)/spaces')}
          />
        </View>
        <ScrollArea key={step} contentContainerStyle={styles.body}>
          <View style={styles.head}>
            {step === 0 && <EmptyArt kind="spaces" size={120} />}
            <Text role="heading" style={styles.title}>
              {t(STEPS[step].title)}
            </Text>
            <Text style={styles.sub}>{t(STEPS[step].sub)}</Text>
          </View>
          {step === 0 && <TemplateChoice chosenId={templateId} onChoose={chooseTemplate} />}
          {step === 1 && (
            <>
              <ModeChoice mode={mode} onChange={setMode} />
              <Button title={t('spaces.create.next')} onPress={() => setStep(2)} />
            </>
          )}
          {step === 2 && (
            <>
              <View style={styles.looks}>
                <SpaceIcon name={name || '?'} accent={accent} size={88} active />
                <AccentChoice centred accent={accent} onChange={setAccent} />
              </View>
              <Field
                label={t('spaces.create.name')}
                maxLength={100}
                value={name}
                onChangeText={setName}
                onSubmitEditing={create}
              />
              <Text style={styles.terms}>{t('spaces.create.terms')}</Text>
              <Button
                title={t('spaces.create.submit')}
                loading={isCreating}
                disabled={!canCreate}
                onPress={create}
              />
            </>
          )}
        </ScrollArea>
      </Page>
      <Toasts />
    </>
  );
}

/**
 * `corner` keeps a width of 32 even when it holds no back button, so the marks don't move sideways
 * between the first step and the second.
 */
const useStyles = spacesStyles((S) => ({
  bar: { height: 52, paddingHorizontal: 12, flexDirection: 'row', alignItems: 'center' },
  corner: { width: 32 },
  marks: { flex: 1, flexDirection: 'row', justifyContent: 'center', gap: 6 },
  mark: { width: 24, height: 4, borderRadius: 2, backgroundColor: S.borderLight },
  reached: { backgroundColor: S.accent },
  body: { width: '100%', maxWidth: 560, alignSelf: 'center', padding: 20, paddingTop: 4, gap: 16 },
  head: { alignItems: 'center', gap: 6 },
  title: { color: S.text, fontSize: 24, fontWeight: '700', textAlign: 'center' },
  sub: { color: S.text2, fontSize: 14.5, lineHeight: 21, textAlign: 'center' },
  looks: { paddingVertical: 8, alignItems: 'center', gap: 20 },
  terms: { color: S.text3, fontSize: 12, textAlign: 'center' },
}));
