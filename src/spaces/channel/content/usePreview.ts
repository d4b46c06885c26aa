/*
 * Builds a one-string preview of a message from the store. Stickers get a fixed label, and other
 * content goes through `plainPreview` with the lookups from `namesIn`.
 */
import { type Translate, useT } from '@/i18n/translate';
import { type PreviewLookups, plainPreview } from '../../model/markup';
import { mediaLabel } from '../../model/spaceMedia';
import { channelOf, dataOf, memberDisplay } from '../../state/selectors';
import type { SpacesState } from '../../state/spacesState';
import { useSpacesStore } from '../../state/spacesStore';

/** A message as plain text, with names for its mentions and without the text of spoilers. */
export function usePreview(spaceId: string, content: string): string {
  const t = useT();
  return useSpacesStore((state) =>
    mediaLabel(content) === 'Sticker'
      ? `🏷️ ${t('stickers.sticker')}`
      : plainPreview(content, namesIn(t, state, spaceId)),
  );
}

/**
 * The lookups read the state passed in, so they must be made anew when it changes. Ids of deleted
 * roles and unknown channels still give a text to show.
 */
export function namesIn(t: Translate, state: SpacesState, spaceId: string): PreviewLookups {
  const data = dataOf(state, spaceId);
  return {
    user: (id) => memberDisplay(id, data, state.users, t('spaces.ui.unknown')).name,
    role: (id) => data.roles.find((role) => role.id === id)?.name ?? t('spaces.msg.deletedRole'),
    channel: (id) => channelOf(state, spaceId, id)?.name ?? t('spaces.msg.unknownChannel'),
  };
}
