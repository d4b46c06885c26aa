import { CameraView } from 'expo-camera';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { prepareQrReader } from './qrReader';

interface QrCameraProps {
  /** Again and again, for as long as a code is in sight. */
  onRead: (text: string) => void;
  /** The camera does not start, or nothing could be read with it. */
  onFailure: () => void;
}

/** The view of the back camera, filling its parent. The person must have allowed it. */
export function QrCamera({ onRead, onFailure }: QrCameraProps) {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    prepareQrReader().then(() => setIsReady(true), onFailure);
  }, [onFailure]);

  return (
    isReady && (
      <CameraView
        facing="back"
        barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
        onBarcodeScanned={({ data }) => onRead(data)}
        onMountError={onFailure}
        style={StyleSheet.absoluteFill}
      />
    )
  );
}
