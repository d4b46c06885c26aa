/*
 * Picks the bubble content for a message that is more than plain text. Stickers and GIFs are
 * chosen by the message type and get the long press handler as a prop. Everything else goes to
 * CardContent inside a CardContext, which carries the handler and the ownership of the message,
 * and is chosen there by the kind of its ext data.
 */
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import type { MessageExt } from '@/core/storage/messageExt';
import type { MessageRecord, MessageType } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { GifContent } from '@/media/pickers/gifs/GifContent';
import { StickerContent } from '@/media/pickers/stickers/StickerContent';
import { CARD_KINDS } from '@/messages/cards/extensionPayload';
import { isOneOf } from '@/messages/format/untrusted';
import { Icon } from '@/ui/icons/Icon';
import { CardRow, CardText } from './cards/CardParts';
import { ContactBubble } from './cards/ContactBubble';
import { CardContext, useInk } from './cards/cardContext';
import { EventBubble } from './cards/EventBubble';
import { LocationBubble } from './cards/LocationBubble';
import { PollBubble } from './cards/PollBubble';
import { PaymentCardBubble } from './payments/PaymentCardBubble';
import { isPaymentMessage } from './payments/paymentService';

interface ExtensionMessageProps {
  message: MessageRecord;
  onLongPress: () => void;
}

/**
 * Also narrows the type for the caller, so CARD_KINDS has to agree with the kinds that MessageExt
 * declares.
 */
export const isExtensionMessageType = (type: MessageType): type is MessageExt['t'] =>
  isOneOf(type, CARD_KINDS);

/** The bubble content of stickers, GIFs, cards and mini app data. */
export function ExtensionMessage({ message, onLongPress }: ExtensionMessageProps) {
  // This looks at messageType, while the switch in CardContent looks at ext.t. If only ext.t says
  // sticker or gif, the message gets past here and the switch renders nothing for it.
  if (message.messageType === 'sticker')
    return <StickerContent message={message} onLongPress={onLongPress} />;
  if (message.messageType === 'gif')
    return (
      <View style={styles.picture}>
        <GifContent message={message} onLongPress={onLongPress} />
      </View>
    );
  return (
    <CardContext value={{ isOwn: message.isOwn, onLongPress }}>
      <CardContent message={message} />
    </CardContext>
  );
}

function CardContent({ message }: { message: MessageRecord }): ReactElement | null {
  // Has to come before the switch, whose payment case renders nothing.
  if (isPaymentMessage(message)) return <PaymentCardBubble message={message} />;
  const { ext } = message;
  // Without ext data there is no card to draw, so the content stays empty.
  if (!ext) return null;
  // There is no default case on purpose of the type check: as the return type excludes undefined,
  // strict TypeScript reports a new kind of MessageExt that is not handled here.
  switch (ext.t) {
    case 'poll':
      return <PollBubble message={message} poll={ext.poll} votes={ext.votes} />;
    case 'event':
      return <EventBubble message={message} event={ext.event} rsvps={ext.rsvps} />;
    case 'location':
      return <LocationBubble location={ext.loc} />;
    case 'contact':
      return <ContactBubble contact={ext.contact} />;
    case 'bot_data':
      return <DataNotice isOwn={message.isOwn} />;
    case 'sticker':
    case 'gif':
    case 'payment':
      return null; // Shown above.
  }
}

/** Stands for data that a mini app sent to its bot. The data itself is never shown. */
function DataNotice({ isOwn }: { isOwn: boolean }) {
  const t = useT();
  const { muted } = useInk();
  return (
    <CardRow>
      <Icon name="grid" size={15} color={muted} />
      <CardText kind="label" ink="muted">
        {t(isOwn ? 'stickers.sentMiniApp' : 'stickers.miniAppData')}
      </CardText>
    </CardRow>
  );
}

const styles = StyleSheet.create({
  // Undoes most of the bubble's padding, so that only a narrow edge remains.
  picture: { marginTop: -4, marginHorizontal: -8, marginBottom: 4 },
});
