/*
 * The bars above a list of files: a header with the used size, a group of filters, and the path to
 * the open folder with a label for running work. They keep no state. The caller passes in the
 * current values and gets presses back through callbacks, where null as a folder id means the top
 * level.
 */
import { Fragment, use } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { ScrollArea } from '@/ui/ScrollArea';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { useLayout } from '@/ui/useLayout';
import { Chip } from '../kit/Chip';
import { Hoverable } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { Pill } from '../kit/Pill';
import { spacesStyles, useS } from '../kit/tokens';
import type { SpaceFile } from '../model/message';
import { useSpace } from '../state/selectors';
import { type FileFilter, fmtBytes } from './fileRules';

interface FilesHeaderProps {
  spaceId: string;
  entries: SpaceFile[];
  /**
   * Without it the header has neither a back nor a close button.
   */
  onClose?: () => void;
}

export function FilesHeader({ spaceId, entries, onClose }: FilesHeaderProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { isWide } = useLayout();
  // The context is null if there is no provider above, and the header then gets no extra padding.
  const insetAbove = use(SafeAreaInsetsContext)?.top ?? 0;
  // Also false while the space isn't found, so the encryption pill is left out then.
  const isPrivate = useSpace(spaceId)?.mode === 'private';
  // Folders count neither as files nor towards the size. A folder and two files of 300 and 200
  // bytes give a count of 2 and a size of 500 bytes. The numbers cover just the entries passed in.
  const files = entries.filter(({ isFolder }) => !isFolder);
  const size = fmtBytes(files.reduce((sum, file) => sum + file.size, 0));

  // A narrow layout gets a back arrow at the start and a wide one a close button at the end, so
  // the two never show together.
  return (
    <View style={[styles.header, { paddingTop: insetAbove }]}>
      <View style={styles.headerRow}>
        {onClose && !isWide && (
          <IconBtn name="arrow-back" color={S.text} label={t('common.back')} onPress={onClose} />
        )}
        <Ico name="folder-open" color={S.accentLight} />
        <View style={styles.titles}>
          <Text role="heading" numberOfLines={1} style={styles.title}>
            {t('spaces.files.title')}
          </Text>
          <Text numberOfLines={1} style={styles.faint}>
            {t('spaces.files.used', { size, count: files.length })}
          </Text>
        </View>
        {isPrivate && <Pill icon="lock-closed" color={S.success} text={t('spaces.files.e2ee')} />}
        {onClose && isWide && <IconBtn name="close" label={t('common.close')} onPress={onClose} />}
      </View>
    </View>
  );
}

/**
 * The chips appear in this order. The type doesn't demand that each FileFilter is listed, so a new
 * one must be added here by hand, and it needs a text under its own kind_ key.
 */
const FILTERS: [FileFilter, IcoName][] = [
  ['all', 'apps-outline'],
  ['images', 'image-outline'],
  ['video', 'videocam-outline'],
  ['docs', 'document-text-outline'],
  ['audio', 'musical-notes-outline'],
  ['shared', 'chatbubbles-outline'],
];

/**
 * The chosen chip follows props.value, so a press shows no effect until the caller passes the new
 * filter back.
 */
export function FilterChips(props: { value: FileFilter; onChange: (filter: FileFilter) => void }) {
  const t = useT();
  const styles = useStyles();

  return (
    <View role="radiogroup">
      <ScrollArea
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.chips}
      >
        {FILTERS.map(([filter, icon]) => (
          <Chip
            key={filter}
            role="radio"
            icon={icon}
            label={t(`spaces.files.kind_${filter}`)}
            chosen={filter === props.value}
            onPress={() => props.onChange(filter)}
          />
        ))}
      </ScrollArea>
    </View>
  );
}

interface BreadcrumbsProps {
  /**
   * The open folders from the outermost to the current one, without the top level. Empty at the
   * top level.
   */
  path: SpaceFile[];
  /**
   * Describes work that is running. Null if there is none.
   */
  busyLabel: string | null;
  onOpen: (folderId: string | null) => void;
}

export function Breadcrumbs({ path, busyLabel, onOpen }: BreadcrumbsProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // At the top level the bar takes no space, unless there is work to report.
  if (path.length === 0 && busyLabel === null) return null;
  // The top level becomes a crumb with a null id, which gets no chevron before it. Two open
  // folders make three crumbs with the indexes 0 to 2, so the crumb at path.length, here 2, is the
  // current folder and is highlighted.
  const crumbs = [{ id: null, name: t('spaces.files.title') }, ...path];

  return (
    <View style={styles.crumbs}>
      {crumbs.map(({ id, name }, index) => (
        <Fragment key={id ?? 'top'}>
          {id && <Ico name="chevron-forward" size={14} color={S.text3} />}
          <Hoverable aria-label={name} onPress={() => onOpen(id)} style={styles.crumb}>
            <Text
              numberOfLines={1}
              style={[styles.folder, index === path.length && styles.current]}
            >
              {name}
            </Text>
          </Hoverable>
        </Fragment>
      ))}
      {busyLabel !== null && (
        <Spoken role="status" style={styles.busy}>
          <Spinner size="small" color={S.accentLight} />
          <Text numberOfLines={1} style={styles.faint}>
            {busyLabel}
          </Text>
        </Spoken>
      )}
    </View>
  );
}

/**
 * The crumbs wrap, and the automatic left margin pushes the busy label to the end of its line. If
 * it doesn't fit beside the crumbs, it moves to the next line.
 */
const useStyles = spacesStyles((S) => ({
  header: { borderBottomWidth: 1, borderColor: S.bg0, backgroundColor: S.header },
  headerRow: {
    height: 56,
    paddingHorizontal: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  titles: { flex: 1 },
  title: { color: S.text, fontSize: 16, fontWeight: '700' },
  faint: { flexShrink: 1, color: S.text3, fontSize: 12.5 },
  chips: { paddingHorizontal: 12, paddingBottom: 8, gap: 6 },
  crumbs: { paddingHorizontal: 8, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  crumb: { maxWidth: 180, padding: 6, borderRadius: 4 },
  folder: { color: S.text3, fontSize: 13.5, fontWeight: '500' },
  current: { color: S.text },
  busy: {
    maxWidth: '100%',
    marginLeft: 'auto',
    padding: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
}));
