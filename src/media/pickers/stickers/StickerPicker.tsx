/*
 * Shows a row of tabs and, below it, either the search or a grid with the stickers of the selected
 * tab. The tab id drives everything: it picks one of the account's lists from the store, or else
 * the pack with that id. A tap hands the sticker to the caller's onSend, while a long press opens
 * questions whose answers change the store. Since the lists are read through the store hook, such
 * changes appear in the grid without further calls.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { confirmAction } from '@/ui/dialogs';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Spinner } from '@/ui/Spinner';
import { useAction } from '@/ui/useAction';
import { canHover } from '@/ui/useLayout';
import { GifPicker } from '../gifs/GifPicker';
import type { GifItem } from '../gifs/gifPage';
import { PickerTabs } from '../PickerTabs';
import { offerFavourite } from './offerFavourite';
import { StickerGrid } from './StickerGrid';
import { STICKER_PACKS } from './stickerPacks';
import { stickerService } from './stickerService';
import { stickerSource } from './stickerSource';
import { type StickerItem, useStickerStore } from './stickerStore';

interface StickerPickerProps {
  userId: string;
  isDemo: boolean;
  onSend: (item: StickerItem) => Promise<void>;
  /** Sends a sticker of the GIF provider. Without it, there is no search for stickers. */
  onSendKlipy?: (item: GifItem, query: string) => Promise<void>;
}

export function StickerPicker({ userId, isDemo, onSend, onSendKlipy }: StickerPickerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { recents, favourites, custom } = useStickerStore((state) => state.forUser(userId));
  // The condition counts only on the first render, so sending a first sticker from the search
  // doesn't switch the tab.
  const [tab, setTab] = useState(onSendKlipy && recents.length === 0 ? 'klipy' : 'recent');
  // Becomes true with the first tab the person selects. From then on, a missing search no longer
  // moves them to another tab.
  const [hasChosen, setChosen] = useState(false);
  const { isBusy, run } = useAction();

  // A failure of onSend ends up in a message with this title, and isBusy shows the spinner
  // meanwhile.
  const send = (item: StickerItem) => run('stickers.notSent', () => onSend(item));
  const create = () => run('stickers.createFailed', () => stickerService.createFromPhoto());

  // A custom sticker leads to two separate questions, first about favourites and then about
  // deletion. A bundled one can't be deleted, so it gets only the first.
  function askAbout(item: StickerItem) {
    offerFavourite(userId, item);
    if (item.kind === 'custom')
      confirmAction({
        title: t('stickers.sticker'),
        message: t('stickers.deleteQ'),
        confirmLabel: t('common.delete'),
        destructive: true,
        onConfirm: () => stickerService.removeCustom(item),
      });
  }

  // Built again on each render, so that the icon's colour follows the selected tab.
  const iconTab = (id: string, icon: IconName, label: string) => ({
    id,
    label,
    content: <Icon name={icon} size={20} color={id === tab ? c.accentText : c.muted} />,
  });
  const packTabs = STICKER_PACKS.map(({ id, title, stickers }) => {
    const [first] = stickers;
    // Undefined for an empty pack or a sticker without a picture. The tab then keeps its 30 by 30
    // space but stays blank.
    const picture = first && stickerSource({ kind: 'bundled', ...first });
    return {
      id,
      label: title,
      content: (
        <View style={styles.packPicture}>
          {picture && <Picture source={picture} fit="contain" />}
        </View>
      ),
    };
  });

  // The keys must equal the ids given to iconTab below, because the selected id is looked up here.
  const lists: Record<string, { items: StickerItem[]; empty?: string }> = {
    recent: { items: recents, empty: t('stickers.recentEmpty') },
    favourites: {
      items: favourites,
      empty: t(canHover() ? 'stickers.favouritesEmptyMouse' : 'stickers.favouritesEmpty'),
    },
    mine: { items: custom, empty: t('stickers.mineEmpty') },
  };
  const pack = STICKER_PACKS.find(({ id }) => id === tab)?.stickers ?? [];
  // The account's lists come first, then the packs. For "halu-faces" there is no entry in lists,
  // so its 16 stickers are used, each with the kind added that StickerItem needs. Packs have no
  // text for an empty list.
  const list = lists[tab] ?? { items: pack.map((sticker) => ({ kind: 'bundled', ...sticker })) };

  return (
    <View style={styles.picker}>
      <PickerTabs
        tabSize={42}
        selected={tab}
        onSelect={(id) => {
          setChosen(true);
          setTab(id);
        }}
        tabs={[
          ...(onSendKlipy ? [iconTab('klipy', 'search', t('stickers.klipy'))] : []),
          iconTab('recent', 'clock', t('stickers.recent')),
          iconTab('favourites', 'heart', t('stickers.favourites')),
          iconTab('mine', 'image', t('stickers.mine')),
          ...packTabs,
        ]}
      />
      {tab === 'klipy' && onSendKlipy ? (
        <GifPicker
          kind="stickers"
          columns={4}
          isDemo={isDemo}
          onSend={onSendKlipy}
          // If there is no search, show the first pack instead of a message about it.
          onMissing={() => !hasChosen && setTab(STICKER_PACKS[0]?.id ?? tab)}
        />
      ) : (
        <StickerGrid
          key={tab}
          {...list}
          onPress={send}
          onLongPress={askAbout}
          onCreate={tab === 'mine' ? create : undefined}
        />
      )}
      {isBusy && <Spinner color={c.accent} style={styles.busy} />}
    </View>
  );
}

/**
 * The spinner lies over the grid, and without pointerEvents "none" it would catch taps meant for
 * the stickers below it.
 */
const useStyles = makeStyles(() => ({
  picker: { flex: 1, gap: 8 },
  packPicture: { width: 30, height: 30 },
  busy: { position: 'absolute', top: 64, alignSelf: 'center', pointerEvents: 'none' },
}));
