import { Text } from 'react-native';
import { Card } from '@/ui/flow/Card';
import { ProgressBar } from '@/ui/flow/ProgressBar';
import { useFlowStyles } from '@/ui/flow/useFlowStyles';

export function Working({ text, fraction }: { text: string; fraction?: number }) {
  const flow = useFlowStyles();
  return (
    <Card>
      <Text aria-live="polite" style={flow.body}>
        {text}
      </Text>
      <ProgressBar label={text} value={fraction} />
    </Card>
  );
}
