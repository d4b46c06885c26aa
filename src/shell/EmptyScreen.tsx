import { type TextKey, useT } from '@/i18n/translate';
import { EmptyState } from '@/ui/EmptyState';
import type { IconName } from '@/ui/icons/Icon';
import { TabScreen } from './TabScreen';
import type { TabName } from './tabs';

/** Stands at addresses that have nothing to show. */
export function EmptyScreen({ tab }: { tab: TabName }) {
  const t = useT();
  const { icon, title, body } = EMPTY[tab];
  return (
    <TabScreen tab={tab}>
      <EmptyState icon={icon} title={t(title)} body={t(body)} />
    </TabScreen>
  );
}

const EMPTY: Record<TabName, { icon: IconName; title: TextKey; body: TextKey }> = {
  chats: { icon: 'chat', title: 'chats.empty', body: 'chats.emptyBody' },
  spaces: { icon: 'grid', title: 'spaces.empty.title', body: 'spaces.empty.text' },
  calls: { icon: 'phone', title: 'calls.empty', body: 'calls.emptyBody' },
  contacts: { icon: 'users', title: 'contacts.emptyTitle', body: 'contacts.known' },
  settings: { icon: 'lock', title: 'common.endToEnd', body: 'settings.lede' },
};
