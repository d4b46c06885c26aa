import type { ReactNode } from 'react';
import { View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { Card } from '@/ui/flow/Card';
import { Pop } from '@/ui/motion/Pop';
import { QrCodeView } from '@/ui/qr/QrCodeView';

interface CodeCardProps {
  qr: string;
  size?: number;
  /** Stands under the code. */
  children: ReactNode;
}

/** The code that another device of the person is to scan. */
export function CodeCard({ qr, size, children }: CodeCardProps) {
  const styles = useStyles();
  return (
    <Pop>
      <Card style={styles.card}>
        <View style={styles.frame}>
          <QrCodeView value={qr} size={size} />
        </View>
        {children}
      </Card>
    </Pop>
  );
}

const useStyles = makeStyles((c) => ({
  card: { alignItems: 'center', gap: 14, paddingVertical: 24 },
  frame: {
    padding: 8,
    borderRadius: 22,
    borderWidth: 2,
    borderColor: c.accent,
    backgroundColor: '#FFFFFF',
  },
}));
