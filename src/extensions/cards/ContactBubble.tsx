/*
 * Draws a shared contact as a card with a name, some details and two links. One link hands the
 * contact to another app for a call or an e-mail. The other saves it through attachmentService,
 * inside runAlone, which also gets the key of the text for a failure.
 */
import { StyleSheet, View } from 'react-native';
import type { ContactCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { callOrMailUrl } from '@/messages/cards/contactCard';
import { openLink } from '@/platform/system/otherApps';
import { Avatar } from '@/ui/Avatar';
import { useAction } from '@/ui/useAction';
import { attachmentService } from './attachmentService';
import { Card, CardLink, CardLinks, CardRow, CardText } from './CardParts';

export function ContactBubble({ contact }: { contact: ContactCard }) {
  const t = useT();
  const { runAlone } = useAction();
  const { name, org, phones, emails } = contact;
  // A phone number goes before an e-mail address: a contact with both shows its first number, the
  // phone icon and the call label. callOrMailUrl isn't given this flag, so its own choice must
  // agree with it.
  const hasPhone = phones.length > 0;
  return (
    <Card>
      <CardRow style={styles.person}>
        <Avatar name={name} size={46} />
        <View style={styles.texts}>
          <CardText kind="name" numberOfLines={1}>
            {name}
          </CardText>
          {org && (
            <CardText kind="caption" ink="muted">
              {org}
            </CardText>
          )}
          <CardText kind="bodyMuted">{phones[0] ?? emails[0]}</CardText>
        </View>
      </CardRow>
      <CardLinks>
        <CardLink
          icon={hasPhone ? 'phone' : 'mail'}
          label={t(hasPhone ? 'attach.call' : 'attach.email')}
          onPress={() => openLink(callOrMailUrl(contact))}
        />
        <CardLink
          icon="userPlus"
          label={t('attach.saveContact')}
          onPress={() =>
            runAlone('attach.saveFailed', () => attachmentService.saveContact(contact))
          }
        />
      </CardLinks>
    </Card>
  );
}

const styles = StyleSheet.create({ person: { gap: 12 }, texts: { flex: 1 } });
