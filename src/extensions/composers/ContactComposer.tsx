/*
 * Form for sending a contact card, either blank or filled in from `initial`. Phones and emails are
 * edited as comma-separated text and split into lists on each render. The resulting contact
 * decides whether sending is possible and is also what gets sent.
 */
import { useState } from 'react';
import type { ContactCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { AS_TYPED, TextField } from '@/ui/TextField';
import { attachmentService } from '../cards/attachmentService';
import { type CardComposerProps, ComposerSheet } from './ComposerSheet';

interface ContactComposerProps extends CardComposerProps {
  /** The contact that was chosen in the address book, if any. */
  initial: ContactCard | null;
}

export function ContactComposer(props: ContactComposerProps) {
  const { conversationId, replyTo, initial, ...sheet } = props;
  const t = useT();
  // `initial` is read on the first render only, so a later change of it would not reach the
  // fields.
  const [name, setName] = useState(initial?.name ?? '');
  const [phones, setPhones] = useState(initial?.phones.join(', ') ?? '');
  const [emails, setEmails] = useState(initial?.emails.join(', ') ?? '');
  // The form has no field for `org`, so it is passed on unchanged.
  const contact = { name, phones: partsOf(phones), emails: partsOf(emails), org: initial?.org };
  // A name of spaces doesn't count. One phone or one email is enough.
  const isComplete = name.trim() && contact.phones.length + contact.emails.length > 0;
  const send = () => attachmentService.sendContact(conversationId, contact, replyTo);

  return (
    <ComposerSheet
      {...sheet}
      title={t('attach.shareContact')}
      send={isComplete ? send : null}
      isBegun={name + phones + emails !== ''}
    >
      <TextField
        label={t('attach.contactName')}
        maxLength={128}
        autoFocus={!initial}
        value={name}
        onChangeText={setName}
      />
      <TextField
        label={t('attach.phone')}
        placeholder="+91 98765 43210"
        inputMode="tel"
        value={phones}
        onChangeText={setPhones}
      />
      <TextField
        label={t('attach.emailLabel')}
        placeholder="name@example.com"
        inputMode="email"
        {...AS_TYPED}
        value={emails}
        onChangeText={setEmails}
      />
    </ComposerSheet>
  );
}

/**
 * An empty part becomes `[]`, which `flatMap` drops: "12, ,34," gives ["12", "34"].
 */
const partsOf = (text: string): string[] => text.split(',').flatMap((part) => part.trim() || []);
