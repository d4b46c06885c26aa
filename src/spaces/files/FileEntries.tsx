/*
 * Lists files and folders in a virtualized list, as a grid of tiles or as rows. The measured width
 * of the area decides the number of columns, so nothing is listed before the first layout. A null
 * thumbHeight stands for rows throughout, and picks the size of the preview, the styles and the
 * facts that are shown. Presses only hand the entry to onOpen and onMore, and the caller answers
 * with openingId.
 */
import { LegendList } from '@legendapp/list/react-native';
import dayjs from 'dayjs';
import { use, useState } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { useLayout } from '@/ui/useLayout';
import { Hoverable } from '../kit/Hoverable';
import { IconBtn } from '../kit/IconBtn';
import { spacesStyles } from '../kit/tokens';
import type { SpaceFile } from '../model/message';
import { useChannel } from '../state/selectors';
import { fmtBytes } from './fileRules';
import { Thumb } from './Thumb';

interface Handlers {
  onOpen: (entry: SpaceFile) => void;
  onMore: (entry: SpaceFile) => void;
}

/**
 * Space on the left and right of the list. The style and the number of columns must use the same
 * value, or the columns are computed for a width that the list doesn't have.
 */
const INSET = 6;

interface FileEntriesProps extends Handlers {
  entries: SpaceFile[];
  isGrid: boolean;
  /** The file that is being downloaded because the person has tapped it. */
  openingId: string | null;
  /** Called when the person has scrolled to the last entries. */
  onEnd: () => void;
}

/**
 * Shows files as tiles or rows. Renders only those on the screen, so that only their images are
 * downloaded.
 */
export function FileEntries(props: FileEntriesProps) {
  const { entries, isGrid, openingId, onOpen, onMore, onEnd } = props;
  const styles = useStyles();
  const { isWide } = useLayout();
  const insetBelow = use(SafeAreaInsetsContext)?.bottom ?? 0;
  // 0 means not measured yet. The list waits for the width, so that it isn't built with one column
  // first and then again with the real number.
  const [width, setWidth] = useState(0);

  const tileWidth = isWide ? 150 : 120;
  const thumbHeight = isGrid ? tileWidth - 30 : null;
  // An area 390 wide leaves 378, which gives 3 columns of at least 120. The lower limit of 1 is
  // for an area that is narrower than one tile.
  const columns = isGrid ? Math.max(Math.floor((width - 2 * INSET) / tileWidth), 1) : 1;
  // A new function on each render, and also passed as extraData. So the items are drawn again when
  // openingId changes while entries stays the same.
  const renderItem = ({ item }: { item: SpaceFile }) => (
    <Entry
      entry={item}
      thumbHeight={thumbHeight}
      isOpening={item.id === openingId}
      onOpen={onOpen}
      onMore={onMore}
    />
  );

  // The key mounts a new list when the columns or the height change, so that no sizes measured for
  // the other layout are kept. The estimated height is 174 for a tile with a preview of 120, and
  // 54 for a row.
  return (
    <View onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)} style={styles.area}>
      {width > 0 && (
        <LegendList
          key={`${columns} ${thumbHeight}`}
          numColumns={columns}
          data={entries}
          keyExtractor={({ id }) => id}
          renderItem={renderItem}
          extraData={renderItem}
          estimatedItemSize={(thumbHeight ?? 0) + 54}
          drawDistance={50}
          onEndReached={onEnd}
          keyboardShouldPersistTaps="handled"
          showsVerticalScrollIndicator={false}
          contentContainerStyle={{ paddingBottom: insetBelow + 12 }}
          style={styles.fill}
        />
      )}
    </View>
  );
}

interface EntryProps extends Handlers {
  entry: SpaceFile;
  /** Height of a tile's preview. Null for a row. */
  thumbHeight: number | null;
  isOpening: boolean;
}

/**
 * The "more" button lies beside the pressable part and not inside it, so pressing it doesn't also
 * open the entry.
 */
function Entry({ entry, thumbHeight, isOpening, onOpen, onMore }: EntryProps) {
  const t = useT();
  const styles = useStyles();
  const { spaceId, channelId, name, isFolder, size, createdAt } = entry;
  // Also called for an entry without a channel, because a hook can't be skipped. The name is then
  // left out below.
  const channel = useChannel(spaceId, channelId)?.name ?? '…';

  const what = isFolder ? t('spaces.files.folder') : fmtBytes(size);
  const ofTile = channelId ? `#${channel}` : what;
  // Without a channel the second item is falsy and gets filtered out, so that no empty separator
  // is left between the other two.
  const ofRow = [
    what,
    channelId && t('spaces.files.sharedIn', { channel }),
    dayjs(createdAt).format('D MMM YYYY'),
  ];

  return (
    <View>
      <Hoverable
        aria-label={name}
        aria-busy={isOpening}
        onPress={() => onOpen(entry)}
        onLongPress={() => onMore(entry)}
        style={[styles.entry, !thumbHeight && styles.row]}
      >
        <Thumb
          entry={entry}
          height={thumbHeight ?? 38}
          small={!thumbHeight}
          isOpening={isOpening}
        />
        <View style={thumbHeight ? styles.caption : styles.fill}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
          <Text numberOfLines={1} style={styles.facts}>
            {thumbHeight ? ofTile : ofRow.filter(Boolean).join(' · ')}
          </Text>
        </View>
      </Hoverable>
      <IconBtn
        name="ellipsis-horizontal"
        size={18}
        label={t('spaces.files.more', { name })}
        onPress={() => onMore(entry)}
        style={styles.more}
      />
    </View>
  );
}

/**
 * The right padding of a row and of a caption keeps the text from running under the "more" button,
 * which is placed over the entry.
 */
const useStyles = spacesStyles((S) => ({
  area: { flex: 1, paddingHorizontal: INSET },
  fill: { flex: 1 },
  entry: { padding: 6, borderRadius: 10, gap: 6 },
  row: {
    paddingVertical: 8,
    paddingRight: 40,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  caption: { paddingRight: 24 },
  name: { color: S.text, fontSize: 13.5, fontWeight: '500' },
  facts: { color: S.text3, fontSize: 12 },
  more: { position: 'absolute', right: 2, bottom: 9 },
}));
