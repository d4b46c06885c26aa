/*
 * Connects one voice note to the shared playback store and to its download, and leaves the drawing
 * to `VoiceNoteView`. The store keeps playbacks by `mediaId`. While it has no entry for this note,
 * the values come from the message and from local state. A tap starts the download and gives its
 * promise to the store, whose changes then draw the note again.
 */
import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useTx } from '@/i18n/phrases';
import { t as translate, useT } from '@/i18n/translate';
import { callHolds, NOT_DURING_A_CALL } from '@/platform/media/callHold';
import { notify } from '@/ui/dialogs';
import { mediaRepository } from '../mediaRepository';
import { nextRate } from '../playback';
import { VoiceNoteView } from './VoiceNoteView';
import { useVoicePlayback } from './voicePlayback';

interface VoiceNotePlayerProps {
  media: NonNullable<MessageRecord['media']>;
  isOwn: boolean;
  /** Called when a received note is played for the first time. */
  onPlayed?: () => void;
}

/** A voice note in its message. It is downloaded when the person plays it. */
export function VoiceNotePlayer({ media, isOwn, onPlayed }: VoiceNotePlayerProps) {
  const t = useT();
  const tx = useTx();
  const { mediaId, waveform, playedAt } = media;
  const playback = useVoicePlayback(({ playbacks }) => playbacks[mediaId]);
  // Read once without subscribing, so a later change of `startRate` doesn't affect a note that is
  // already drawn.
  const [ownRate, setOwnRate] = useState(() => useVoicePlayback.getState().startRate);
  const [isLoading, setLoading] = useState(false);
  const [failure, setFailure] = useState<string>();

  const isPlaying = playback?.isPlaying ?? false;
  const isUnplayed = !isOwn && !playedAt;
  const rate = playback?.rate ?? ownRate;
  // `||` also skips a duration of 0, so the one from the message is shown until the playback has
  // its own.
  const durationMs = playback?.durationMs || media.durationMs || 0;

  const isFirstPlay = isPlaying && isUnplayed;
  // biome-ignore lint/correctness/useExhaustiveDependencies: told once, not for each new function
  useEffect(() => {
    // Depends on a single boolean, so new positions during playback don't call it again.
    if (isFirstPlay) onPlayed?.();
  }, [isFirstPlay]);

  async function toggle() {
    const { playWhenLoaded, pause } = useVoicePlayback.getState();
    // Comes before the check for a call, so that pausing is possible during one.
    if (isPlaying) return pause();
    if (callHolds('speaker')) return notify(t('thread.voiceNote'), tx(NOT_DURING_A_CALL));
    setFailure(undefined);
    setLoading(true);
    try {
      // The promise is passed on before it settles, so the store knows about the tap while the
      // download still runs.
      await playWhenLoaded(mediaId, mediaRepository.downloadDecrypted(media), rate);
    } catch (error) {
      setFailure(friendlyError(error, translate('voice.loadFailed')));
    }
    setLoading(false);
  }

  function changeRate() {
    // The local rate serves a note without a playback. Once there is one, its rate takes
    // precedence.
    setOwnRate(nextRate(rate));
    useVoicePlayback.getState().setRate(mediaId, nextRate(rate));
  }

  // The position is limited to the duration, so the share that is drawn can't exceed 1. Seeking
  // needs a playback and a known duration: 0.25 of 60,000 ms continues at 15,000 ms.
  return (
    <VoiceNoteView
      waveform={waveform}
      isPlaying={isPlaying}
      isLoading={isLoading}
      error={playback?.hasFailed ? t('voice.loadFailed') : failure}
      positionMs={Math.min(durationMs, playback?.positionMs ?? 0)}
      durationMs={durationMs}
      rate={rate}
      isOwn={isOwn}
      isUnplayed={isUnplayed}
      onToggle={toggle}
      onSeek={
        playback && durationMs > 0
          ? (fraction) => useVoicePlayback.getState().seek(mediaId, fraction * durationMs)
          : undefined
      }
      onRate={changeRate}
    />
  );
}
