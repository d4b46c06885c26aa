import { useEffect, useState } from 'react';
import { createVoiceRecorder, type VoiceRecorder, type VoiceRecorderState } from './voiceRecorder';

/** The recorder of one screen. Whatever it records when the screen goes away is thrown away. */
export function useVoiceRecorder({
  onRecorded,
  onError,
}: Pick<VoiceRecorderState, 'onRecorded' | 'onError'>): VoiceRecorder {
  const [voice] = useState(createVoiceRecorder);
  useEffect(() => voice.setState({ onRecorded, onError }), [voice, onRecorded, onError]);
  useEffect(() => () => void voice.getState().cancel(), [voice]);
  return voice;
}
