import { CameraView } from 'expo-camera';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { prepareQrReader } from './qrReader';

interface QrCameraProps {
  /** Called repeatedly while a code is visible. */
  onRead: (text: string) => void;
  /** Called if the camera or the code reader can't start. */
  onFailure: () => void;
}

/**
 * Shows the back camera and fills its parent. The person must have allowed camera access before.
 */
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
