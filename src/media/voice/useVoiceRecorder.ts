import { useEffect, useState } from 'react';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { forgetStoredRecordings } from './keptRecordings';
import { createVoiceRecorder, type VoiceRecorder, type VoiceRecorderState } from './voiceRecorder';

/**
 * Recorders by conversation. If a recording can't be sent after its chat was closed, it returns to
 * this chat.
 */
const recorders = new Map<string, VoiceRecorder>();
onSignedOut(() => recorders.clear());

/** The recorder of a chat. A recording that still runs when the screen closes is discarded. */
export function useVoiceRecorder(
  conversationId: string,
  { onRecorded, onError }: Pick<VoiceRecorderState, 'onRecorded' | 'onError'>,
): VoiceRecorder {
  const [voice] = useState(() => recorderOf(conversationId));
  useEffect(() => voice.setState({ onRecorded, onError }), [voice, onRecorded, onError]);
  useEffect(() => {
    void forgetStoredRecordings(conversationId).then(voice.getState().recover);
    return () => {
      if (voice.getState().status !== 'kept') void voice.getState().cancel();
    };
  }, [conversationId, voice]);
  return voice;
}

function recorderOf(conversationId: string): VoiceRecorder {
  const voice = recorders.get(conversationId) ?? createVoiceRecorder(conversationId);
  recorders.set(conversationId, voice);
  return voice;
}
