/*
 * Renders the sheet that the caller's state asks for: the menu of an entry, a form for a name, or
 * a list of folders to move to. The caller holds that state and onChange replaces it, so the menu
 * leads to rename or move by passing on the same entry, and null closes. Changes go to spaceFiles
 * through the change prop. The name form waits for its result, while moving and deleting close the
 * sheet first.
 */
import { useState } from 'react';
import { useT } from '@/i18n/translate';
import { useIsGone } from '@/ui/useIsGone';
import { MAX_NAME_LENGTH } from '../backend/fileTree';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { MenuItem } from '../kit/MenuItem';
import { Sheet } from '../kit/Sheet';
import type { SpaceFile } from '../model/message';
import { has, P } from '../model/permissions';
import { spaceFiles } from '../state/files/spaceFiles';
import { useBasePerms, useMyId } from '../state/selectors';
import { moveTargets } from './fileRules';

export type FileSheet =
  { kind: 'newFolder' } | { kind: 'actions' | 'rename' | 'move'; entry: SpaceFile };

interface FileSheetsProps {
  sheet: FileSheet;
  onChange: (sheet: FileSheet | null) => void;
  spaceId: string;
  /** The open folder. */
  folderId: string | null;
  /**
   * What moveTargets picks the folders from, so this has to hold more than the content of the open
   * folder.
   */
  entries: SpaceFile[];
  /**
   * The result tells NameSheet whether it may close. Only deleting passes a successText.
   */
  change: (work: () => Promise<unknown>, successText?: string) => Promise<boolean>;
  onOpen: (entry: SpaceFile) => void;
}

/** The sheet that is open over the files. Only one is open at a time. */
export function FileSheets(props: FileSheetsProps) {
  const { sheet, onChange, spaceId, folderId, entries, change, onOpen } = props;
  const t = useT();
  const myId = useMyId();
  // The permission to manage messages also covers files: with it, a person may change entries that
  // others have uploaded.
  const mayManage = has(useBasePerms(spaceId), P.MANAGE_MESSAGES);
  const close = () => onChange(null);
  // Returns a handler for a press and doesn't run anything yet. It closes before it acts, so the
  // sheet doesn't stay open while a move or a download is running.
  const closeAnd = (act: () => unknown) => () => {
    close();
    act();
  };

  if (sheet.kind === 'newFolder')
    return (
      <NameSheet
        title={t('spaces.files.newFolder')}
        action={t('spaces.files.create')}
        save={(name) => change(() => spaceFiles.createFolder(spaceId, folderId, name))}
        onClose={close}
      />
    );

  // The case without an entry has returned above, so TypeScript knows that the other kinds have
  // one.
  const { entry } = sheet;
  if (sheet.kind === 'rename')
    return (
      <NameSheet
        title={t('spaces.files.rename')}
        action={t('spaces.files.save')}
        initial={entry.name}
        save={(name) => change(() => spaceFiles.rename(entry, name))}
        onClose={close}
      />
    );

  if (sheet.kind === 'move') {
    // A null id stands for the top level, which is offered as the first item.
    const moveTo = (id: string | null) => closeAnd(() => change(() => spaceFiles.move(entry, id)));
    // The key differs from that of the menu below, which has none. So React mounts a new sheet
    // when the menu leads here, and doesn't swap the content of the open one.
    return (
      <Sheet key="move" visible onClose={close} title={t('spaces.files.moveTo')}>
        <MenuItem icon="home-outline" label={t('spaces.files.title')} onPress={moveTo(null)} />
        {moveTargets(entries, entry).map(({ id, name }) => (
          <MenuItem key={id} icon="folder" label={name} onPress={moveTo(id)} />
        ))}
      </Sheet>
    );
  }

  const mayChange = mayManage || entry.uploaderId === myId;
  // An entry that belongs to a channel can be neither renamed nor moved. Its uploader gets only
  // open and delete, for example. A locked entry can be moved and deleted but not renamed.
  const mayMove = mayChange && !entry.channelId;
  return (
    <Sheet visible onClose={close} title={entry.name}>
      {!entry.isFolder && (
        <MenuItem
          icon="open-outline"
          label={t('spaces.files.open')}
          onPress={closeAnd(() => onOpen(entry))}
        />
      )}
      {mayMove && !entry.locked && (
        <MenuItem
          icon="create-outline"
          label={t('spaces.files.rename')}
          onPress={() => onChange({ kind: 'rename', entry })}
        />
      )}
      {mayMove && (
        <MenuItem
          icon="move-outline"
          label={t('spaces.files.move')}
          onPress={() => onChange({ kind: 'move', entry })}
        />
      )}
      {mayChange && (
        <MenuItem
          danger
          icon="trash-outline"
          label={t(entry.isFolder ? 'spaces.files.deleteFolder' : 'spaces.files.delete')}
          onPress={closeAnd(() =>
            change(() => spaceFiles.remove(entry), t('spaces.files.deleted')),
          )}
        />
      )}
    </Sheet>
  );
}

interface NameSheetProps {
  title: string;
  action: string;
  initial?: string;
  /** Returns whether the name was saved. The sheet stays open if not. */
  save: (name: string) => Promise<boolean>;
  onClose: () => void;
}

function NameSheet({ title, action, initial = '', save, onClose }: NameSheetProps) {
  const t = useT();
  const [name, setName] = useState(initial);
  const [isSaving, setSaving] = useState(false);
  const isGone = useIsGone();

  // The keyboard calls this as well as the button, so a second call during a save is ignored. A
  // failed save ends the loading state and keeps the typed name for another try. If the sheet has
  // gone in the meantime, onClose must not run, because it would close whichever sheet is open by
  // then.
  async function submit() {
    if (isSaving) return;
    setSaving(true);
    const isSaved = await save(name);
    if (isGone()) return;
    if (isSaved) onClose();
    else setSaving(false);
  }

  return (
    <Sheet
      visible
      onClose={onClose}
      title={title}
      footer={
        <Button small title={action} disabled={!name.trim()} loading={isSaving} onPress={submit} />
      }
    >
      <Field
        placeholder={t('spaces.files.namePlaceholder')}
        autoFocus
        maxLength={MAX_NAME_LENGTH}
        value={name}
        onChangeText={setName}
        onSubmitEditing={submit}
      />
    </Sheet>
  );
}
