/*
 * Shows a space's settings as a list of sections and the content of the chosen one. A wide layout
 * puts them side by side and always has a section open. A narrow one shows either the list or a
 * section, with a back arrow that clears the choice. SECTIONS ties each key to its icon, its
 * content and the condition for listing it, and the key also picks the translated title.
 */
import { useLocalSearchParams } from 'expo-router';
import { type ComponentType, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { goBackOr } from '@/ui/goBackOr';
import { ScrollArea } from '@/ui/ScrollArea';
import { useLayout } from '@/ui/useLayout';
import { Hoverable } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { SpaceIcon } from '../kit/SpaceIcon';
import { useS } from '../kit/tokens';
import { has, P, type PermissionBits } from '../model/permissions';
import type { Space } from '../model/space';
import { useBasePerms, useMyId, useSpace } from '../state/selectors';
import { AdminFrame } from './AdminFrame';
import { Audit } from './Audit';
import { useAdminStyles } from './adminStyles';
import { Bans } from './Bans';
import { DeleteSpace } from './DeleteSpace';
import { Guardian } from './Guardian';
import { Invites } from './Invites';
import { Members } from './Members';
import { Missing } from './Missing';
import { Overview } from './Overview';
import { Roles } from './Roles';

interface Section {
  /**
   * The key is also the last part of the translation key, as in spaces.set.roles, so a new section
   * needs a text of that name.
   */
  key: 'overview' | 'roles' | 'members' | 'invites' | 'guardian' | 'bans' | 'audit' | 'delete';
  icon: IcoName;
  Content: ComponentType<{ space: Space }>;
  /**
   * Tells from the viewer's permissions and ownership whether the section is in the list. A
   * section without this function is listed for everyone.
   */
  isListed?: (bits: PermissionBits, isOwner: boolean) => boolean;
}

/**
 * The list keeps this order, and the first entry is the one a wide layout opens by itself.
 */
const SECTIONS: Section[] = [
  { key: 'overview', icon: 'information-circle-outline', Content: Overview },
  { key: 'roles', icon: 'shield-half-outline', Content: Roles },
  { key: 'members', icon: 'people-outline', Content: Members },
  {
    key: 'invites',
    icon: 'link-outline',
    Content: Invites,
    // Either permission is enough, so a member who may only create invites gets this section too.
    isListed: (bits) => has(bits, P.MANAGE_SPACE) || has(bits, P.CREATE_INVITE),
  },
  {
    key: 'guardian',
    icon: 'shield-checkmark-outline',
    Content: Guardian,
    isListed: (bits) => has(bits, P.MANAGE_SPACE),
  },
  {
    key: 'bans',
    icon: 'hammer-outline',
    Content: Bans,
    isListed: (bits) => has(bits, P.BAN_MEMBERS),
  },
  {
    key: 'audit',
    icon: 'list-outline',
    Content: Audit,
    isListed: (bits) => has(bits, P.VIEW_AUDIT_LOG),
  },
  { key: 'delete', icon: 'trash-outline', Content: DeleteSpace, isListed: (_, isOwner) => isOwner },
];

export function SpaceSettingsScreen() {
  const t = useT();
  const styles = useAdminStyles();
  const { isWide } = useLayout();
  // The space comes from the store by the id in the route. If it is not there, Missing is shown in
  // place of the settings.
  const space = useSpace(useLocalSearchParams<{ spaceId: string }>().spaceId);
  // The start value is taken only on the first render. Someone who opens this on a narrow layout
  // and then turns to a wide one still has undefined here, which the fallback for shown covers.
  const [chosen, setChosen] = useState(isWide ? SECTIONS[0] : undefined);
  // A tablet may have been rotated before a section was chosen.
  const shown = chosen ?? (isWide ? SECTIONS[0] : undefined);
  if (!space) return <Missing title={t('spaces.set.notFound')} />;

  // The section that fills a narrow layout, or undefined if the list is visible. It drives three
  // things together: the title, the back arrow and whether SectionList is drawn. On a wide layout
  // it is undefined even though a section is open, so the title stays general and there is no
  // arrow.
  const alone = isWide ? undefined : shown;
  return (
    <AdminFrame
      title={t(`spaces.set.${alone?.key ?? 'title'}`)}
      left={
        alone && (
          <IconBtn
            name="arrow-back"
            label={t('common.back')}
            onPress={() => setChosen(undefined)}
          />
        )
      }
      right={
        <IconBtn
          name="close"
          label={t('spaces.set.close')}
          onPress={() => goBackOr('/(tabs)/spaces')}
        />
      }
    >
      <View style={[styles.fill, { flexDirection: 'row' }]}>
        {!alone && <SectionList space={space} shown={shown} onShow={setChosen} />}
        {shown && <shown.Content space={space} />}
      </View>
    </AdminFrame>
  );
}

/**
 * The space's name and the sections this viewer gets. It takes a fixed 260 points beside the
 * content on a wide layout and the whole width on a narrow one, where each row also has a chevron
 * because it leads to another page.
 */
function SectionList({
  space,
  shown,
  onShow,
}: {
  space: Space;
  shown?: Section;
  onShow: (section: Section) => void;
}) {
  const t = useT();
  const S = useS();
  const styles = useAdminStyles();
  const { isWide } = useLayout();
  // These are the viewer's permissions in the space as a whole, without those of single channels.
  // Ownership is checked separately, because the delete section depends on it and not on a
  // permission bit.
  const bits = useBasePerms(space.id);
  const isOwner = useMyId() === space.ownerId;
  const isPrivate = space.mode === 'private';

  return (
    <View style={isWide ? { width: 260, borderRightWidth: 1, borderColor: S.border } : styles.fill}>
      <ScrollArea contentContainerStyle={{ gap: 2, padding: 12 }}>
        <View style={[styles.line, { padding: 8, paddingBottom: 14 }]}>
          <SpaceIcon name={space.name} url={space.iconUrl} accent={space.accent} size={38} active />
          <View style={styles.fill}>
            <Text numberOfLines={1} style={styles.name}>
              {space.name}
            </Text>
            <Text style={[styles.muted, { color: isPrivate ? S.success : S.accentLight }]}>
              {t(isPrivate ? 'spaces.set.e2ee' : 'spaces.set.community')}
            </Text>
          </View>
        </View>
        {SECTIONS.filter(({ isListed }) => isListed?.(bits, isOwner) ?? true).map((section) => {
          // Delete is tested first, so its icon stays in the danger colour even while it is open.
          // Its label changes to the normal text colour then, as for any other chosen section.
          const color = section.key === 'delete' ? S.danger : section === shown ? S.text : S.text2;
          const label = t(`spaces.set.${section.key}`);
          return (
            <Hoverable
              key={section.key}
              aria-label={label}
              aria-current={section === shown}
              onPress={() => onShow(section)}
              style={[styles.choice, section === shown && styles.chosen]}
            >
              <Ico name={section.icon} size={18} color={color} />
              <Text
                style={[styles.name, styles.fill, { color: section === shown ? S.text : color }]}
              >
                {label}
              </Text>
              {!isWide && <Ico name="chevron-forward" size={16} color={S.text3} />}
            </Hoverable>
          );
        })}
      </ScrollArea>
    </View>
  );
}
