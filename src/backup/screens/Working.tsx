/*
 * Shows one text both as a line in a card and as the label of a progress bar, which gets no value
 * while progress is unknown.
 */
import { Text } from 'react-native';
import { Card } from '@/ui/flow/Card';
import { ProgressBar } from '@/ui/flow/ProgressBar';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';
import { Spoken } from '@/ui/Spoken';

export function Working({ text, fraction }: { text: string; fraction?: number }) {
  const flow = useFlowStyles();
  return (
    <Card>
      <Spoken>
        <Text style={flow.body}>{text}</Text>
      </Spoken>
      <ProgressBar label={text} value={fraction} />
    </Card>
  );
}
