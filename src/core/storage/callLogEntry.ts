export interface CallLogEntry {
  /** Of the call. */
  id: string;
  /** A user id, or "group:" and the conversation id. */
  peerId: string;
  peerName: string;
  callType: 'voice' | 'video';
  direction: 'outgoing' | 'incoming' | 'missed';
  /** In seconds; 0 when nobody answered. */
  duration: number;
  createdAt: string;
}
