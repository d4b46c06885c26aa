/*
 * Shows the audit log of a space with a text filter. The entries are loaded once through
 * `useLoadedList` and joined with the members' present names and colours while rendering.
 * Filtering works on this joined list in memory, so typing doesn't ask for other entries.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import { useT } from '@/i18n/translate';
import { Field } from '../kit/Field';
import { Pill } from '../kit/Pill';
import { roleInk, useS } from '../kit/tokens';
import { MemberAvatar } from '../members/MemberAvatar';
import type { Space } from '../model/space';
import { memberDisplay, useSpaceData, useUnknownName } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { useAdminStyles } from './adminStyles';
import { SectionPage } from './SectionPage';
import { useLoadedList } from './useLoadedList';

export function Audit({ space }: { space: Space }) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const data = useSpaceData(space.id);
  const users = useSpacesStore((state) => state.users);
  const unknown = useUnknownName();
  const [entries] = useLoadedList('listAuditLog', space.id);
  const [filter, setFilter] = useState('');
  const isWanted = textMatcher(filter);
  // The actor is resolved before filtering, so the filter matches the name that the row shows. An
  // entry stays if its summary or that name matches; its action and reason are not searched.
  // Without entries `found` is undefined, which shows neither rows nor the empty text.
  const found = entries
    ?.map((entry) => ({ ...entry, actor: memberDisplay(entry.actorId, data, users, unknown) }))
    .filter(({ summary, actor }) => isWanted(summary) || isWanted(actor.name));

  // The empty text also appears when the filter matches nothing. An action like CHANNEL_DELETE
  // would read "channel delete", in the danger colour because it contains DELETE.
  return (
    <SectionPage>
      <Text role="heading" style={styles.heading}>
        {t('spaces.set.audit')}
      </Text>
      <Field placeholder={t('spaces.set.auditFilter')} value={filter} onChangeText={setFilter} />
      {found?.length === 0 && <Text style={styles.muted}>{t('spaces.set.nothingLogged')}</Text>}
      <View>
        {found?.map(({ id, actorId, actor, summary, action, reason, createdAt }) => (
          <View key={id} style={styles.row}>
            <MemberAvatar spaceId={space.id} userId={actorId} size={30} />
            <View style={styles.fill}>
              <Text style={styles.muted}>
                <Text style={[styles.name, { color: roleInk(S, actor.color) ?? S.text }]}>
                  {actor.name}
                </Text>{' '}
                {summary}
              </Text>
              <Text style={styles.muted}>
                {dayjs(createdAt).format('MMM D, YYYY h:mm A')}
                {reason ? ` · ${t('spaces.set.reason', { reason })}` : ''}
              </Text>
            </View>
            <Pill
              text={action.replace(/_/g, ' ').toLowerCase()}
              color={/BAN|KICK|DELETE/.test(action) ? S.danger : S.text2}
            />
          </View>
        ))}
      </View>
    </SectionPage>
  );
}
