import { router } from 'expo-router';
import { create } from 'zustand';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { useVoicePlayback } from '../voice/voicePlayback';

export interface ShownMedia {
  type: 'image' | 'video';
  /** Address of the decrypted file on this device. */
  uri: string;
  media: MessageMedia;
  caption?: string;
  /** The sender's name and the time of the message. */
  name?: string;
  date?: string;
}

/**
 * The photo or video in full screen. It is not part of the screen's address, because a link from
 * outside could set that, and browsers store it.
 */
export const useShownMedia = create<{ shown: ShownMedia | null }>()(() => ({ shown: null }));

/** Shows a photo or video in full screen. */
export function openViewer(shown: ShownMedia): void {
  if (shown.type === 'video') useVoicePlayback.getState().pause();
  useShownMedia.setState({ shown });
  router.navigate('/media-viewer');
}
