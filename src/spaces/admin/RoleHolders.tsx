/*
 * Lists the members whose roleIds contain the role and, for those who may edit, removes them or
 * adds others from a sheet. Both lists are filtered from the same store data, so a person moves
 * from one to the other once the store has the change. There is no draft: each tap goes through
 * setHoldsRole, which queues changes of the same member.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '@/i18n/translate';
import { Button } from '../kit/Button';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { useS } from '../kit/tokens';
import type { SpaceRole } from '../model/space';
import { useSpaceData } from '../state/selectors';
import { setHoldsRole } from './adminActions';
import { useAdminStyles } from './adminStyles';
import { PersonLine } from './PersonLine';
import { PickSheet } from './PickSheet';
import { ListPage } from './SectionPage';

/** The members with a role. Changes are saved at once. */
export function RoleHolders({
  role: { id, spaceId, name },
  isEditable,
}: {
  role: SpaceRole;
  isEditable: boolean;
}) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const data = useSpaceData(spaceId);
  // Only onClose sets this back to false. A tap on a person leaves the sheet open, so that several
  // can be added in a row.
  const [isAdding, setAdding] = useState(false);
  // Splits the members by whether they hold the role: true gives the page's rows, false the people
  // the sheet offers. Rows are plain user ids, which is why neither list passes a keyOf.
  const idsOf = (holds: boolean) =>
    data.members
      .filter(({ roleIds }) => roleIds.includes(id) === holds)
      .map(({ userId }) => userId);
  const holders = idsOf(true);
  // Sends the wanted state and not a toggle, so a second tap on the same button asks for the same
  // result again.
  const set = (userId: string, holds: boolean) => setHoldsRole({ spaceId, userId }, id, holds);

  return (
    <>
      <ListPage
        items={holders}
        renderRow={(userId) => (
          <PersonLine
            spaceId={spaceId}
            userId={userId}
            right={(name) =>
              isEditable && (
                <IconBtn
                  name="close-circle"
                  label={t('spaces.set.removeName', { name })}
                  onPress={() => set(userId, false)}
                />
              )
            }
          />
        )}
      >
        {isEditable && (
          <Button
            title={t('spaces.set.addMembers')}
            icon="person-add"
            kind="secondary"
            style={styles.start}
            onPress={() => setAdding(true)}
          />
        )}
        {holders.length === 0 && <Text style={styles.muted}>{t('spaces.set.noHolders')}</Text>}
      </ListPage>
      {isAdding && (
        <PickSheet
          title={t('spaces.set.addTo', { name })}
          onClose={() => setAdding(false)}
          items={idsOf(false)}
          renderRow={(userId) => (
            <PersonLine
              spaceId={spaceId}
              userId={userId}
              label={(name) => t('spaces.set.addName', { name })}
              onPress={() => set(userId, true)}
              right={() => <Ico name="add-circle" color={S.success} />}
            />
          )}
        />
      )}
    </>
  );
}
