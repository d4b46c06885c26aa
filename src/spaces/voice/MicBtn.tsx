/*
 * A microphone button whose look follows the isMuted prop and not the store; the store is used
 * just for toggleMute, so the caller must pass the current state.
 */
import { useT } from '@/i18n/translate';
import { IconBtn } from '../kit/IconBtn';
import { useS } from '../kit/tokens';
import { useSpacesStore } from '../state/spacesStore';

export function MicBtn({ isMuted }: { isMuted: boolean }) {
  const t = useT();
  const S = useS();
  const toggleMute = useSpacesStore((state) => state.toggleMute);

  return (
    <IconBtn
      name={isMuted ? 'mic-off' : 'mic'}
      color={isMuted ? S.danger : undefined}
      label={t(isMuted ? 'spaces.voice.unmute' : 'spaces.voice.mute')}
      onPress={toggleMute}
    />
  );
}
