import { router } from 'expo-router';
import { create } from 'zustand';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { useVoicePlayback } from '../voice/voicePlayback';

export interface ShownMedia {
  type: 'image' | 'video';
  /** Of the readable file on this device. */
  uri: string;
  media: MessageMedia;
  caption?: string;
  /** Who sent it, and when. */
  name?: string;
  date?: string;
}

/**
 * Handed over in memory, not in the address: that can come from a link outside, and a browser
 * remembers it.
 */
export const useShownMedia = create<{ shown: ShownMedia | null }>()(() => ({ shown: null }));

/** Shows a photo or video on the whole screen. */
export function openViewer(shown: ShownMedia): void {
  if (shown.type === 'video') useVoicePlayback.getState().pause();
  useShownMedia.setState({ shown });
  router.navigate('/media-viewer');
}
