/*
 * Runs the whole way from the attach button to something that can be sent. The sheet or the camera
 * button yields a kind. File kinds open a picker, whose result goes to the caller through onPick,
 * while card kinds open a composer that gets the chat's props directly. Only one composer can be
 * open at a time, because a single state value names it.
 */
import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import type { ContactCard } from '@/core/storage/messageExt';
import { attachmentService } from '@/extensions/cards/attachmentService';
import type { CardComposerProps } from '@/extensions/composers/ComposerSheet';
import { ContactComposer } from '@/extensions/composers/ContactComposer';
import { EventComposer } from '@/extensions/composers/EventComposer';
import { LocationComposer } from '@/extensions/composers/LocationComposer';
import { PollComposer } from '@/extensions/composers/PollComposer';
import { useT } from '@/i18n/translate';
import { mediaRepository, type PickedMedia } from '@/media/mediaRepository';
import { notify } from '@/ui/dialogs';
import { IconButton } from '@/ui/IconButton';
import { type AttachKind, AttachSheet, type CardKind, type FileKind } from './AttachSheet';

interface AttachButtonsProps extends Omit<CardComposerProps, 'onClose'> {
  hasCamera: boolean;
  disabled: boolean;
  onPick: (picked: PickedMedia) => void;
}

/**
 * The keys also decide what counts as a file kind, see isFileKind. The Record type demands a
 * picker for each FileKind, so a new one can't be forgotten here.
 */
const PICKERS: Record<FileKind, () => Promise<PickedMedia | null>> = {
  library: () => mediaRepository.pickFromLibrary(),
  camera: () => mediaRepository.pickFromCamera(),
  document: () => mediaRepository.pickDocument('*/*'),
  audio: () => mediaRepository.pickDocument('audio/*'),
};

/** A closing sheet restores the focus. The next sheet opens only after this time. */
const SHEET_PAUSE_MS = 220;

/** Buttons that attach a photo, a video, a file or a card. */
export function AttachButtons({ hasCamera, disabled, onPick, ...chat }: AttachButtonsProps) {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  const [isOpen, setOpen] = useState(false);
  // Null while no composer is open. The contact is set only for the contact kind, and is passed on
  // as the composer's initial value.
  const [card, setCard] = useState<{ kind: CardKind; contact: ContactCard | null } | null>(null);

  async function begin(kind: AttachKind) {
    if (isFileKind(kind)) {
      const picked = await PICKERS[kind]();
      // A null result means that nothing was picked, so the caller isn't told.
      if (picked) onPick(picked);
    } else {
      // The contact is picked before the composer opens. If the result is null, the composer still
      // opens, just without an initial contact. The pause starts only after the picker has
      // finished.
      const contact = kind === 'contact' ? await attachmentService.pickContact() : null;
      setTimeout(() => setCard({ kind, contact }), SHEET_PAUSE_MS);
    }
  }

  // Closes the sheet first, so that it isn't open together with a picker or composer. The camera
  // button comes here too, where closing changes nothing. In a demo a notice replaces the picker,
  // and errors from the file and contact pickers end in the same dialog.
  function choose(kind: AttachKind) {
    setOpen(false);
    if (isDemo) notify(t('thread.demoAttach'), t('thread.demoAttachBody'));
    else begin(kind).catch((error) => notify(t('thread.permission'), friendlyError(error)));
  }

  // Closing clears the card, which unmounts the composer, so the next one starts with fresh state.
  const composer = { ...chat, onClose: () => setCard(null) };
  return (
    <>
      <IconButton
        icon="clip"
        label={t('thread.attach')}
        size={40}
        disabled={disabled}
        onPress={() => setOpen(true)}
      />
      {hasCamera && (
        <IconButton
          icon="camera"
          label={t('thread.camera')}
          size={40}
          disabled={disabled}
          onPress={() => choose('camera')}
        />
      )}
      <AttachSheet visible={isOpen} onClose={() => setOpen(false)} onChoose={choose} />
      {card?.kind === 'poll' && <PollComposer {...composer} />}
      {card?.kind === 'event' && <EventComposer {...composer} />}
      {card?.kind === 'contact' && <ContactComposer {...composer} initial={card.contact} />}
      {card?.kind === 'location' && <LocationComposer {...composer} />}
    </>
  );
}

const isFileKind = (kind: AttachKind): kind is FileKind => kind in PICKERS;
