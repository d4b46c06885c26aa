import { useT } from '@/i18n/translate';
import { useSpacesStore } from '../../backend/store/spacesStore';
import { plainPreview } from '../../model/markup';
import { mediaLabel } from '../../model/spaceMedia';
import { channelOf, dataOf, memberDisplay, useUnknownName } from '../../ui/selectors';

/** A message as plain words: with names for its mentions, and without what a spoiler hides. */
export function usePreview(spaceId: string, content: string): string {
  const t = useT();
  const unknown = useUnknownName();
  return useSpacesStore((state) => {
    if (mediaLabel(content) === 'Sticker') return `🏷️ ${t('stickers.sticker')}`;
    const data = dataOf(state, spaceId);
    return plainPreview(content, {
      user: (id) => memberDisplay(id, data, state.users, unknown).name,
      role: (id) => data.roles.find((role) => role.id === id)?.name ?? t('spaces.msg.deletedRole'),
      channel: (id) => channelOf(state, spaceId, id)?.name ?? t('spaces.msg.unknownChannel'),
    });
  });
}
