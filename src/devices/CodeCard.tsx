/*
 * Shows one text in two forms, as a QR code and through a copy button, so both ways hand over
 * exactly the same value. The caller puts its own content between them, such as the countdown in
 * `LinkCode`.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { useCopy } from '@/contacts/useCopy';
import { useT } from '@/i18n/translate';
import { copySecret } from '@/platform/system/clipboard';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Card } from '@/ui/flow/Card';
import { Pop } from '@/ui/motion/Pop';
import { QrCodeView } from '@/ui/qr/QrCodeView';

interface CodeCardProps {
  qr: string;
  size?: number;
  /** Shown below the code. */
  children: ReactNode;
}

/** A code that the person scans with another device, or copies if that device has no camera. */
export function CodeCard({ qr, size, children }: CodeCardProps) {
  const t = useT();
  const styles = useStyles();
  // `copied` switches the label and icon of the button, and `copySecret` is the function that does
  // the copying.
  const { copied, copy } = useCopy(qr, copySecret);
  return (
    <Pop>
      <Card style={styles.card}>
        <View style={styles.frame}>
          <QrCodeView value={qr} size={size} />
        </View>
        {children}
        <Button
          label={t(copied ? 'verify.copied' : 'scan.copy')}
          icon={copied ? 'check' : 'copy'}
          size="md"
          variant="secondary"
          onPress={copy}
        />
      </Card>
    </Pop>
  );
}

/**
 * The frame stays white whatever the theme is, so the code has a light margin of 8 on each side.
 */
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
