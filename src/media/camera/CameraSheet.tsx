/*
 * Opens the webcam when the sheet mounts, shows its live picture and hands over one photo or
 * video. The stream goes from openCamera into state and then into the video element, whose first
 * loaded frame enables the buttons. A recording is kept in state as an object that can end it,
 * used by both the Done button and the time limit. The camera closes when the component unmounts,
 * so the parent has to remove it once it has a result.
 */
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { tx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useCallHold } from '@/platform/media/callHold';
import type { PickedFile } from '@/platform/media/pickedFile';
import { closeCamera, openCamera, startFilm, takePhoto } from '@/platform/media/webCameraStream';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Sheet } from '@/ui/Sheet';
import { formatDuration } from '../playback';

interface CameraSheetProps {
  /**
   * Without a value, a recording has no time limit.
   */
  maxVideoSeconds?: number;
  /** Called with null if the person cancels. */
  onPick: (file: PickedFile | null) => void;
  onError: (error: unknown) => void;
}

/** Takes a photo or a video with the camera of a computer. */
export function CameraSheet({ maxVideoSeconds, onPick, onError }: CameraSheetProps) {
  const t = useT();
  const styles = useStyles();
  const view = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream>();
  // Stays false until the video element has its first frame, because before that there is no
  // picture to take.
  const [isLive, setLive] = useState(false);
  const [film, setFilm] = useState<{ end: () => void }>();
  const [seconds, setSeconds] = useState(0);
  const isInCall = useCallHold(({ microphone }) => microphone);

  // biome-ignore lint/correctness/useExhaustiveDependencies: opened once
  useEffect(() => {
    const opening = openCamera();
    const refusal = 'Allow camera access in Settings to take photos.';
    opening.then(setStream, () => onError(new Error(refusal)));
    // Waits for the same promise, so a camera that opens only after the sheet is gone is closed as
    // well. The empty handler is for a failed opening, which was already reported above.
    return () => void opening.then(closeCamera, () => {});
  }, []);

  useEffect(() => {
    // React has no attribute for a stream, so it is set on the element itself once both exist.
    if (view.current && stream) view.current.srcObject = stream;
  }, [stream]);

  useEffect(() => {
    if (!film) return;
    // Counts with an updater function, because this callback would otherwise keep seeing the
    // seconds from when the recording began.
    const timer = setInterval(() => setSeconds((passed) => passed + 1), 1000);
    return () => clearInterval(timer);
  }, [film]);

  // With a limit of 60, this becomes true at the 60th tick, and the effect below then ends the
  // recording as the Done button would.
  const isFull = maxVideoSeconds !== undefined && seconds >= maxVideoSeconds;
  useEffect(() => {
    if (isFull) film?.end();
  }, [isFull, film]);

  function start() {
    if (!view.current || !stream) return;
    const end = startFilm(view.current, stream);
    // A failed recording closes like a cancelled one, with null, and the person gets a message. It
    // does not go to onError.
    const fail = () => {
      onPick(null);
      notify(t('thread.camera'), tx('Recording failed. Please try again.'));
    };
    // The function is wrapped in an object, because React would call a bare function as a state
    // updater. Setting it also starts the timer and replaces both buttons with Done.
    setFilm({ end: () => void end().then(onPick, fail) });
  }

  return (
    <Sheet visible onClose={() => onPick(null)} title={t('thread.camera')}>
      <View style={styles.frame}>
        <video
          ref={view}
          autoPlay
          muted
          playsInline
          onLoadedData={() => setLive(true)}
          style={MIRRORED}
        />
        {film && (
          <Text role="timer" style={styles.time}>
            {formatDuration(seconds * 1000)}
          </Text>
        )}
      </View>
      <View style={styles.buttons}>
        {film ? (
          <Button label={t('common.done')} icon="check" style={styles.button} onPress={film.end} />
        ) : (
          <>
            <Button
              label={t('media.photo')}
              icon="camera"
              disabled={!isLive}
              style={styles.button}
              onPress={() => view.current && takePhoto(view.current).then(onPick, onError)}
            />
            <Button
              label={t('media.video')}
              icon="record"
              variant="ghost"
              disabled={!isLive || isInCall}
              style={styles.button}
              onPress={start}
            />
          </>
        )}
      </View>
    </Sheet>
  );
}

/** Mirrored, because people are used to seeing themselves like this. */
const MIRRORED = {
  width: '100%',
  height: '100%',
  objectFit: 'cover',
  transform: 'scaleX(-1)',
} as const;

/**
 * The frame has a fixed shape, so the sheet keeps its height while the camera is still opening.
 * The time lies over the picture and takes no space of its own.
 */
const useStyles = makeStyles((c, type, f) => ({
  frame: {
    aspectRatio: 4 / 3,
    overflow: 'hidden',
    borderRadius: 16,
    backgroundColor: c.black,
  },
  time: {
    ...type.label,
    position: 'absolute',
    top: 10,
    left: 10,
    paddingVertical: 3,
    paddingHorizontal: 9,
    borderRadius: 10,
    overflow: 'hidden',
    fontFamily: f.mono,
    color: c.onDanger,
    backgroundColor: c.dangerFill,
  },
  buttons: { flexDirection: 'row', gap: 10 },
  button: { flex: 1 },
}));
