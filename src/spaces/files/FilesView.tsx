/*
 * A file manager for one space. It keeps one choice of folder, filter, search text and order, and
 * works out from it on each render what to show: useSpaceFiles delivers the entries, pathTo finds
 * the way to the open folder, and visibleEntries picks what is listed. The bars, the list and the
 * sheets report back through callbacks, and going somewhere means merging a change into the
 * choice. Changes to files go through the same hook that delivers the entries.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Spinner } from '@/ui/Spinner';
import { Button } from '../kit/Button';
import { EmptyState } from '../kit/EmptyState';
import { IconBtn } from '../kit/IconBtn';
import { SearchBox } from '../kit/SearchBox';
import { spacesStyles, useS } from '../kit/tokens';
import type { SpaceFile } from '../model/message';
import { has, P } from '../model/permissions';
import { openAttachment } from '../state/files/attachmentFiles';
import { useBasePerms } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { FileEntries } from './FileEntries';
import { type FileSheet, FileSheets } from './FileSheets';
import { Breadcrumbs, FilesHeader, FilterChips } from './FilesBars';
import { type FileChoice, NEXT_SORT, pathTo, visibleEntries } from './fileRules';
import { useSpaceFiles } from './useSpaceFiles';

interface FilesViewProps {
  spaceId: string;
  onClose?: () => void;
}

/** The folders and files of a space, and files that were shared in its channels. */
export const FilesView = (props: FilesViewProps) => <Drive key={props.spaceId} {...props} />;

const AT_FIRST: FileChoice = { folderId: null, filter: 'all', search: '', sort: 'new' };

/**
 * FilesView gives this the space's id as its key. So another space mounts it anew, and no folder,
 * search or open sheet carries over from the previous one.
 */
function Drive({ spaceId, onClose }: FilesViewProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  const mayUpload = has(useBasePerms(spaceId), P.ATTACH_FILES);
  const [choice, setChoice] = useState(AT_FIRST);
  // Merges into the latest choice and not into the one of this render, so that two changes in
  // quick succession are both kept.
  const choose = (change: Partial<FileChoice>) => setChoice((choice) => ({ ...choice, ...change }));
  // The callback leads back to the top level and leaves the filter, the search and the order as
  // they are.
  const files = useSpaceFiles(spaceId, choice.folderId, () => choose({ folderId: null }));
  const { entries, isLoaded, loadMore, isNotReady, busyLabel, change, upload } = files;
  const [isGrid, setGrid] = useState(true);
  const [sheet, setSheet] = useState<FileSheet | null>(null);
  const [openingId, setOpeningId] = useState<string | null>(null);

  // While there are no entries yet, the header and the path work with an empty list, and body
  // shows a spinner.
  const all = entries ?? [];
  const path = pathTo(all, choice.folderId);
  // The folder may have been deleted since it was opened.
  const folderId = path.at(-1)?.id ?? null;
  // Takes the folder from the path and not from the choice, so that the list, the breadcrumbs,
  // uploads and new folders agree on where the person is.
  const visible = visibleEntries(all, { ...choice, folderId });

  // A folder is entered with the filter and the search reset, so that all of its content shows,
  // but the order is kept. A file without a url can't be opened, and a press on it does nothing.
  async function open({ id, isFolder, url, name, mime, enc }: SpaceFile) {
    if (isFolder) return choose({ folderId: id, filter: 'all', search: '' });
    if (!url) return;
    setOpeningId(id);
    await run(() => openAttachment({ url, name, mime, enc }));
    // Another file may have been tapped in the meantime. If A is done after B was tapped,
    // openingId belongs to B and must stay, or B would lose its busy state.
    setOpeningId((current) => (current === id ? null : current));
  }

  // Used in the toolbar and in the empty state. Without the permission to attach files this is
  // false, and neither place shows a button.
  const uploadButton = mayUpload && (
    <Button
      small
      icon="cloud-upload-outline"
      title={t('spaces.files.upload')}
      loading={busyLabel !== null}
      onPress={() => upload(folderId)}
    />
  );

  // The order of these checks matters. Entries that match are listed even if isLoaded is still
  // false, and the texts for an empty result come last.
  function body() {
    const spinner = <Spinner color={S.accentLight} style={styles.fill} />;
    if (!entries) return spinner;
    if (isNotReady)
      return (
        <EmptyState
          art="files"
          title={t('spaces.files.notReadyTitle')}
          text={t('spaces.files.notReady')}
        />
      );
    if (visible.length > 0)
      return (
        <FileEntries
          key={folderId} // Each folder is shown from its top.
          entries={visible}
          isGrid={isGrid}
          openingId={openingId}
          onOpen={open}
          onMore={(entry) => setSheet({ kind: 'actions', entry })}
          onEnd={loadMore}
        />
      );
    // Nothing matches so far, but more entries may follow, so it is too early to say that there
    // are none.
    if (!isLoaded) return spinner;
    // A search for only spaces counts as no search, so it leads to the text for an empty folder.
    if (choice.search.trim()) return <EmptyState art="search" title={t('spaces.files.noMatch')} />;
    return (
      <EmptyState
        art="files"
        title={t(folderId ? 'spaces.files.emptyFolder' : 'spaces.files.emptyTitle')}
        text={t('spaces.files.emptyText')}
        action={uploadButton}
      />
    );
  }

  // The header gets all entries, so its numbers don't follow the open folder or the search. A
  // breadcrumb changes just the folder, so unlike in open, the filter and the search stay.
  return (
    <View style={styles.drive}>
      <FilesHeader spaceId={spaceId} entries={all} onClose={onClose} />
      <View style={styles.toolbar}>
        <SearchBox
          placeholder={t('spaces.files.search')}
          value={choice.search}
          onChangeText={(search) => choose({ search })}
          style={styles.search}
        />
        <View style={styles.buttons}>
          <IconBtn
            name={isGrid ? 'list' : 'grid'}
            label={t(isGrid ? 'spaces.files.listView' : 'spaces.files.gridView')}
            onPress={() => setGrid(!isGrid)}
          />
          <IconBtn
            name="swap-vertical-outline"
            label={t('spaces.files.sortBy', { sort: t(`spaces.files.sort_${choice.sort}`) })}
            onPress={() => choose({ sort: NEXT_SORT[choice.sort] })}
          />
          {mayUpload && (
            <IconBtn
              name="folder"
              label={t('spaces.files.newFolder')}
              onPress={() => setSheet({ kind: 'newFolder' })}
            />
          )}
          {uploadButton}
        </View>
      </View>
      <FilterChips value={choice.filter} onChange={(filter) => choose({ filter })} />
      <Breadcrumbs path={path} busyLabel={busyLabel} onOpen={(folderId) => choose({ folderId })} />
      {body()}
      {sheet && (
        <FileSheets
          sheet={sheet}
          onChange={setSheet}
          spaceId={spaceId}
          folderId={folderId}
          entries={all}
          change={change}
          onOpen={open}
        />
      )}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  drive: { flex: 1, backgroundColor: S.bg2 },
  fill: { flex: 1 },
  toolbar: { padding: 12, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  // On a phone the search box fills a line, and the buttons wrap into the next.
  search: { flexGrow: 1, flexBasis: 280 },
  buttons: { flexDirection: 'row', alignItems: 'center', gap: 8 },
}));
