/*
 * Switches between a live scanner and an explanation, depending on the camera access, on whether a
 * call holds the camera and on whether the screen has the focus. The access is looked up on
 * mounting and again when the app returns to the front. Text that QrCamera reads goes straight to
 * onRead, which has to cope with repeated calls.
 */
import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { NOT_DURING_A_CALL, useCallHold } from '@/platform/media/callHold';
import {
  askForCamera,
  CAMERA_KEEPER,
  type CameraAccess,
  getCameraAccess,
} from '@/platform/media/cameraAccess';
import { QrCamera } from '@/platform/media/QrCamera';
import { onForegroundChange } from '@/platform/system/appState';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/icons/Icon';
import { Viewfinder } from './Viewfinder';

const BLOCKED = CAMERA_KEEPER === 'browser' ? 'scan.blockedBrowser' : 'scan.blocked';

/** Shows the camera, or the reason why it is off. Asks for access only after a tap. */
export function CameraArea({ onRead }: { onRead: (text: string) => void }) {
  const t = useT();
  const tx = useTx();
  const { c } = useTheme();
  const styles = useStyles();
  const isFocused = useIsFocused();
  const isInUse = useCallHold(({ camera }) => camera);
  // Undefined until the first lookup has finished. Until then the area stays empty, because no
  // reason can be given yet.
  const [access, setAccess] = useState<CameraAccess>();

  useEffect(() => {
    void getCameraAccess().then(setAccess);
    // The person may have allowed the camera in the system's settings. Some browsers don't report
    // that.
    return onForegroundChange(async (isInFront) => {
      // Only a grant is taken over; other answers leave the state as it is. This also gives a
      // camera that failed another try after the app returns to the front.
      if (isInFront && (await getCameraAccess()) === 'granted') setAccess('granted');
    });
  }, []);

  // Without the focus, QrCamera is unmounted and only the viewfinder stays, so scanning stops
  // behind another screen. A call that takes the camera unmounts it too, but access remains
  // granted, so the scanner returns by itself afterwards.
  if (access === 'granted' && !isInUse)
    return (
      <View style={[styles.area, styles.live]}>
        {isFocused && <QrCamera onRead={onRead} onFailure={() => setAccess('blocked')} />}
        <Viewfinder />
      </View>
    );
  return (
    <View style={[styles.area, styles.off]}>
      {access && (
        <>
          <Icon name="camera" size={36} color={c.muted} />
          <Text style={styles.text}>
            {isInUse
              ? tx(NOT_DURING_A_CALL)
              : t(access === 'blocked' ? BLOCKED : 'scan.needCamera')}
          </Text>
        </>
      )}
      {access === 'askable' && !isInUse && (
        <Button
          label={t('scan.allow')}
          icon="camera"
          size="md"
          onPress={() => askForCamera().then(setAccess)}
        />
      )}
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  area: {
    width: '100%',
    maxWidth: 420,
    aspectRatio: 1,
    alignSelf: 'center',
    borderRadius: 28,
    overflow: 'hidden',
  },
  live: { backgroundColor: c.stage },
  off: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 28,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  text: { ...type.bodyMuted, textAlign: 'center' },
}));
