/*
 * Collects the type, name and access of a new channel or category and creates it through the
 * store's run function. The form exists only while the sheet is visible and keeps all input in
 * local state. After a successful request it closes first and then reports the new channel.
 * AllowedRoles keeps no selection itself: it shows the ids that Form holds and hands back a new
 * list.
 */
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { toggled } from '@/core/toggled';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import type { NewChannelInput } from '../backend/spacesBackend';
import { Button } from '../kit/Button';
import { ChannelIcon } from '../kit/ChannelIcon';
import { ChoiceRow } from '../kit/ChoiceRow';
import { Field } from '../kit/Field';
import { SectionLabel } from '../kit/SectionLabel';
import { Sheet } from '../kit/Sheet';
import { ToggleRow } from '../kit/ToggleRow';
import { spacesStyles, useS } from '../kit/tokens';
import { isTextLike, type SpaceChannel } from '../model/channel';
import { rankedRoles, roleColorHex } from '../model/permissionRules';
import { dataOf, useChannel } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface CreateChannelSheetProps {
  visible: boolean;
  onClose: () => void;
  spaceId: string;
  /** The category in which the channel is created. */
  parentId?: string | null;
  /** Creates a category instead of a channel. */
  category?: boolean;
  /**
   * Called after onClose, and only if the backend returned a channel while the form was still
   * there.
   */
  onCreated?: (channel: SpaceChannel) => void;
}

/**
 * Each kind is also part of two translation keys, such as spaces.ui.type.voice and
 * spaces.ui.type.voiceDesc, so a new kind needs both texts. Categories are not listed, because the
 * category prop selects them.
 */
const KINDS = [
  { kind: 'text', icon: 'chatbox-outline' },
  { kind: 'voice', icon: 'volume-high-outline' },
  { kind: 'forum', icon: 'chatbubbles-outline' },
  { kind: 'announcement', icon: 'megaphone-outline' },
  { kind: 'stage', icon: 'radio-outline' },
] as const;

/**
 * Milliseconds to wait before the name is focused. The wait must outlast the sheet's own focusing,
 * or that would take the focus away again.
 */
const OPENING_MS = 100;

/** Mounts the form at each opening, so that it starts empty. */
export const CreateChannelSheet = (props: CreateChannelSheetProps) =>
  props.visible && <Form key={String(props.category)} {...props} />;

function Form({ onClose, spaceId, parentId = null, category, onCreated }: CreateChannelSheetProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  // A category has no parent, so none is looked up, the "in …" note is left out, and create sends
  // a null parentId.
  const parent = useChannel(spaceId, category ? null : parentId);
  // The prop is read only at mounting. That is enough, because the wrapper's key remounts the form
  // when the prop changes.
  const [type, setType] = useState<NewChannelInput['type']>(category ? 'category' : 'text');
  const [name, setName] = useState('');
  const [isPrivate, setPrivate] = useState(false);
  // Kept when the private switch is turned off, so turning it on again brings back the same
  // choice.
  const [allowRoleIds, setAllowRoleIds] = useState<string[]>([]);
  const [isBusy, setBusy] = useState(false);
  const isGone = useIsGone();
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  // A name made only of spaces does not count. Trimming serves this check alone and does not
  // change the name.
  const canCreate = name.trim() !== '' && !isBusy;

  // In a browser, a sheet that opens over another one focuses its first element, so focus the name
  // later.
  useEffect(() => {
    const timer = setTimeout(() => input.current?.focus(), OPENING_MS);
    // Closing the sheet within the delay cancels the pending focus.
    return () => clearTimeout(timer);
  }, []);

  async function create() {
    // Submitting from the keyboard does not go through the button and its disabled state, so the
    // check is repeated here. It also stops a second request while one is running.
    if (!canCreate) return;
    setBusy(true);
    // Shadows the text field's ref inside this function. The name goes out as typed; the
    // lower-case form with dashes exists only in the preview.
    const input = { spaceId, type, name, isPrivate, allowRoleIds };
    const channel = await run((backend) =>
      backend.createChannel({ ...input, parentId: category ? null : parentId }),
    );
    setBusy(false);
    // Without a channel the form stays open with its input, and can be submitted again because
    // isBusy has been reset. If the form is already gone, neither callback runs.
    if (!channel || isGone()) return;
    onClose();
    onCreated?.(channel);
  }

  const example = type === 'voice' ? 'spaces.ui.lounge' : 'spaces.ui.newChannel';

  // For text-like types the preview turns each run of whitespace into one dash, so "My  New
  // Channel" is shown as "my-new-channel". Other types show the name unchanged. The preview and
  // the type choices are left out for a category.
  return (
    <Sheet
      visible
      onClose={onClose}
      title={tx(category ? 'Create Category' : 'Create Channel')}
      footer={
        <>
          <Button small kind="ghost" title={t('common.cancel')} onPress={onClose} />
          <Button
            small
            title={t(category ? 'spaces.menu.createCategory' : 'spaces.menu.createChannel')}
            loading={isBusy}
            disabled={!canCreate}
            onPress={create}
          />
        </>
      }
    >
      <View style={styles.form}>
        {parent && (
          <Text style={styles.note}>{tx('in {{category}}', { category: parent.name })}</Text>
        )}
        {!category && (
          <View role="radiogroup" aria-label={t('spaces.ui.channelType')} style={styles.rows}>
            <SectionLabel>{t('spaces.ui.channelType')}</SectionLabel>
            {KINDS.map(({ kind, icon }) => (
              <ChoiceRow
                key={kind}
                icon={icon}
                label={t(`spaces.ui.type.${kind}`)}
                hint={t(`spaces.ui.type.${kind}Desc`)}
                chosen={kind === type}
                onPress={() => setType(kind)}
              />
            ))}
          </View>
        )}
        <Field
          label={t(category ? 'spaces.ui.categoryName' : 'spaces.ui.channelName')}
          placeholder={t(category ? 'spaces.ui.newCategory' : example)}
          ref={input}
          maxLength={100}
          value={name}
          onChangeText={setName}
          onSubmitEditing={create}
        />
        {!category && name !== '' && (
          <View style={styles.preview}>
            <ChannelIcon type={type} isPrivate={isPrivate} />
            <Text numberOfLines={1} style={styles.previewName}>
              {isTextLike(type) ? name.toLowerCase().replace(/\s+/g, '-') : name}
            </Text>
          </View>
        )}
        <ToggleRow
          title={t(category ? 'spaces.ui.privateCategory' : 'spaces.ui.privateChannel')}
          description={t('spaces.ui.privateDesc')}
          value={isPrivate}
          onChange={setPrivate}
        />
        {isPrivate && (
          <AllowedRoles spaceId={spaceId} roleIds={allowRoleIds} onChange={setAllowRoleIds} />
        )}
      </View>
    </Sheet>
  );
}

interface AllowedRolesProps {
  spaceId: string;
  roleIds: string[];
  /**
   * Receives the complete new list, not just the role that was tapped.
   */
  onChange: (roleIds: string[]) => void;
}

function AllowedRoles({ spaceId, roleIds, onChange }: AllowedRolesProps) {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  // The selector returns the stored list and the ranking happens outside it. A selector that built
  // a new array at each call would look changed every time.
  const roles = rankedRoles(useSpacesStore((state) => dataOf(state, spaceId).roles));

  // A role whose colour gives no hex value gets a grey-text dot from the theme, so that the labels
  // still line up.
  return (
    <View style={styles.rows}>
      <SectionLabel>{t('spaces.ui.whoCanAccess')}</SectionLabel>
      {roles.length === 0 && (
        <Text style={styles.note}>{tx('No roles yet, so only you and admins will see it.')}</Text>
      )}
      {roles.map(({ id, name, icon, color }) => (
        <ChoiceRow
          key={id}
          multiple
          icon={
            <View style={styles.marks}>
              <View style={[styles.dot, { backgroundColor: roleColorHex(color) ?? S.text3 }]} />
              {icon ? <Text>{icon}</Text> : null}
            </View>
          }
          label={name}
          chosen={roleIds.includes(id)}
          onPress={() => onChange(toggled(roleIds, id))}
        />
      ))}
    </View>
  );
}

/**
 * The dot's radius is half its width of 12, which makes it a circle.
 */
const useStyles = spacesStyles((S) => ({
  form: { gap: 12 },
  rows: { gap: 4 },
  note: { color: S.text3, fontSize: 13 },
  preview: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  previewName: { flex: 1, color: S.text2, fontSize: 14, fontWeight: '500' },
  marks: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  dot: { width: 12, height: 12, borderRadius: 6 },
}));
