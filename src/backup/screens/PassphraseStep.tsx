/*
 * Asks for a new passphrase twice and hands it to the parent only when it meets the rules and both
 * entries match.
 */
import { type ComponentRef, useRef, useState } from 'react';
import { Text, type TextInput } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { GOES_ON, TextField } from '@/ui/TextField';
import { MIN_PASSPHRASE_LENGTH, validatePassphrase } from '../format/keySlots';

/**
 * Shared by both fields so that they treat input alike. Automatic capitals or corrections could
 * change a passphrase without the person noticing, as the text is hidden.
 */
const SECRET = {
  icon: 'lock',
  secureTextEntry: true,
  autoCapitalize: 'none',
  autoCorrect: false,
  autoComplete: 'new-password',
} as const;

export function PassphraseStep({ onChosen }: { onChosen: (passphrase: string) => void }) {
  const tx = useTx();
  const flow = useFlowStyles();
  const [passphrase, setPassphrase] = useState('');
  const [repeated, setRepeated] = useState('');
  const second = useRef<ComponentRef<typeof TextInput>>(null);
  // Worked out again on each render, so the hint below the fields follows the typing. It has a
  // value only while the passphrase breaks a rule.
  const problem = validatePassphrase(passphrase);

  // The button only requires that both fields are filled, and the keyboard's submit key skips even
  // that. So both checks are needed here, with the rules before the comparison.
  function submit() {
    if (problem) notify(tx('Passphrase'), problem);
    else if (repeated !== passphrase)
      notify(tx('Passphrase'), tx('The two passphrases do not match.'));
    else onChosen(passphrase);
  }

  // The hint stays blank while the first field is empty, so nobody is met by a complaint before
  // typing.
  return (
    <>
      <Text role="heading" style={flow.title}>
        {tx('Choose a passphrase')}
      </Text>
      <Text style={flow.body}>
        {tx("At least {{n}} characters. Halu can't recover it for you.", {
          n: MIN_PASSPHRASE_LENGTH,
        })}
      </Text>
      <TextField
        {...SECRET}
        aria-label={tx('Passphrase')}
        placeholder={tx('Passphrase')}
        autoFocus
        {...GOES_ON}
        value={passphrase}
        onChangeText={setPassphrase}
        onSubmitEditing={() => second.current?.focus()}
      />
      <TextField
        {...SECRET}
        ref={second}
        aria-label={tx('Repeat passphrase')}
        placeholder={tx('Repeat passphrase')}
        value={repeated}
        onChangeText={setRepeated}
        onSubmitEditing={submit}
      />
      {/* The blank keeps the line's height, so that the button below doesn't move. */}
      <Text style={flow.muted}>{(passphrase && problem) || '\u00a0'}</Text>
      <Button label={tx('Continue')} disabled={!passphrase || !repeated} onPress={submit} />
    </>
  );
}
