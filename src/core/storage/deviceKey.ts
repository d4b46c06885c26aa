/** The identity key by which this device knows another one. */
export interface DeviceKey {
  deviceId: string;
  userId: string;
  publicKey: string;
  revokedAt?: string | null;
}
