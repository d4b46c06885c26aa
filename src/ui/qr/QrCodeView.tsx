import { View } from 'react-native';
import Svg, { Path } from 'react-native-svg';
import { useT } from '@/i18n/translate';
import { qrMatrix, qrPath } from './qrMatrix';

/** Width of the light border that scanners need, in modules. */
const QUIET_ZONE = 4;

interface QrCodeViewProps {
  value: string;
  size?: number;
  /** Label for screen readers, instead of "QR code". */
  label?: string;
}

/** Black on white in every theme, because not all scanners read inverted codes. */
export function QrCodeView({ value, size = 240, label }: QrCodeViewProps) {
  const t = useT();
  const { path, side } = encode(value);
  return (
    <View
      accessible
      role="img"
      aria-label={label ?? t('common.qrCode')}
      style={{
        width: size,
        height: size,
        borderRadius: 12,
        overflow: 'hidden',
        backgroundColor: '#FFFFFF',
      }}
    >
      <Svg width={size} height={size} viewBox={`0 0 ${side} ${side}`}>
        <Path d={path} fill="#000000" />
      </Svg>
    </View>
  );
}

function encode(value: string) {
  const matrix = qrMatrix(value);
  return { path: qrPath(matrix, QUIET_ZONE), side: matrix.size + 2 * QUIET_ZONE };
}
