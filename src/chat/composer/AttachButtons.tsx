import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { friendlyError } from '@/core/backend';
import { t, useT } from '@/i18n/translate';
import { mediaRepository, type PickedMedia } from '@/media/mediaRepository';
import { notify } from '@/ui/dialogs';
import { IconButton } from '@/ui/IconButton';
import { AttachSheet } from './AttachSheet';

interface AttachButtonsProps {
  hasCamera: boolean;
  disabled: boolean;
  onPick: (picked: PickedMedia) => void;
}

export type AttachKind = 'library' | 'camera' | 'document' | 'audio';

const PICKERS: Record<AttachKind, () => Promise<PickedMedia | null>> = {
  library: () => mediaRepository.pickFromLibrary(),
  camera: () => mediaRepository.pickFromCamera(),
  document: () => mediaRepository.pickDocument('*/*'),
  audio: () => mediaRepository.pickDocument('audio/*'),
};

/** The ways to a photo, a video or a file. */
export function AttachButtons({ hasCamera, disabled, onPick }: AttachButtonsProps) {
  const t = useT();
  const [isOpen, setOpen] = useState(false);

  async function pick(source: AttachKind) {
    setOpen(false);
    const picked = await pickFrom(source);
    if (picked) onPick(picked);
  }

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
          onPress={() => pick('camera')}
        />
      )}
      <AttachSheet visible={isOpen} onClose={() => setOpen(false)} onChoose={pick} />
    </>
  );
}

async function pickFrom(source: AttachKind): Promise<PickedMedia | null> {
  if (useAuthStore.getState().isDemo) {
    notify(t('thread.demoAttach'), t('thread.demoAttachBody'));
    return null;
  }
  try {
    return await PICKERS[source]();
  } catch (error) {
    notify(t('thread.permission'), friendlyError(error));
    return null;
  }
}
