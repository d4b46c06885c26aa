/*
 * Takes text from the camera or from the text field, parses it and moves on to a profile or a
 * device screen. Both sources end in dispatch, which either sets an error and allows another try,
 * or navigates and ignores whatever comes after. A route parameter can narrow the screen to one
 * kind of code. Codes for devices are passed on through handOff and not in the route.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useRef, useState } from 'react';
import { Text } from 'react-native';
import { handOff } from '@/devices/handOff';
import { type TextKey, useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { Card } from '@/ui/flow/Card';
import { FlowScreen } from '@/ui/flow/FlowScreen';
import { Note } from '@/ui/flow/Note';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { Spoken } from '@/ui/Spoken';
import { TextField } from '@/ui/TextField';
import { CameraArea } from './CameraArea';
import { parseQrPayload } from './qrTexts';

const KINDS = ['profile', 'link', 'transfer'] as const;
/**
 * Looked up by the kind that was read, not the one expected: if a link is expected and a profile
 * is scanned, the error is 'scan.wrongProfile'.
 */
const WRONG_KIND = {
  profile: 'scan.wrongProfile',
  link: 'scan.wrongLink',
  transfer: 'scan.wrongTransfer',
} as const;
const DEVICE_SCREENS = { link: '/devices/approve', transfer: '/devices/send-transfer' } as const;

/** Reads a code from the camera or from a pasted text, and opens the screen that it leads to. */
export function ScanScreen() {
  const t = useT();
  const flow = useFlowStyles();
  const { expect } = useLocalSearchParams();
  // An unknown or absent parameter gives undefined, and then no kind is refused. The texts still
  // need a kind, so they fall back to the ones for profiles.
  const expected = KINDS.find((kind) => kind === expect);
  const kind = expected ?? 'profile';
  const [pasted, setPasted] = useState('');
  const [error, setError] = useState<TextKey | null>(null);
  // Only the first code counts, but the camera keeps reading until this screen has closed.
  const isDispatched = useRef(false);

  function dispatch(text: string) {
    if (isDispatched.current) return;
    const code = parseQrPayload(text);
    if (!code) return setError('scan.notHalu');
    if (expected && code.kind !== expected) return setError(WRONG_KIND[code.kind]);
    // Set only after the checks, so that a wrong code doesn't end the scanning. As a state, it
    // would change only with the next render, and a reading before that could navigate a second
    // time.
    isDispatched.current = true;
    if (code.kind !== 'profile') {
      // Comes before the navigation, so that the code is in place when the next screen opens.
      handOff(code);
      return router.replace(DEVICE_SCREENS[code.kind]);
    }
    const { username, fingerprint: fp } = code;
    router.replace({ pathname: '/u/[username]', params: { username, ...(fp && { fp }) } });
  }

  return (
    <FlowScreen title={t(`scan.title_${kind}`)}>
      <CameraArea onRead={dispatch} />
      <Text style={flow.body}>{t(`scan.hint_${kind}`)}</Text>
      {error && (
        <Spoken role="alert">
          <MotionView key={error} style={fadeIn}>
            <Note tone="warning">{t(error)}</Note>
          </MotionView>
        </Spoken>
      )}
      <Card>
        <TextField
          label={t('scan.paste')}
          icon="link"
          placeholder={t(kind === 'profile' ? 'scan.placeholderProfile' : 'scan.placeholderCode')}
          autoCapitalize="none"
          autoCorrect={false}
          value={pasted}
          onChangeText={(text) => {
            setPasted(text);
            setError(null);
          }}
          onSubmitEditing={() => dispatch(pasted)}
        />
        <Button
          label={t('common.next')}
          iconRight="arrowRight"
          variant="secondary"
          disabled={!pasted.trim()}
          onPress={() => dispatch(pasted)}
        />
      </Card>
    </FlowScreen>
  );
}
