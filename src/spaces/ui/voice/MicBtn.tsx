/*
 * Draws the microphone button from the given isMuted, while a press goes to the store's
 * toggleMute; the icon shows the present state, the label what a press does.
 */
import { useT } from '@/i18n/translate';
import { useSpacesStore } from '../../backend/store/spacesStore';
import { IconBtn } from '../kit/IconBtn';
import { useS } from '../kit/tokens';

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
