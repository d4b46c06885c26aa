export interface CallLogEntry {
  id: string;
  /** A user id, or "group:" and the conversation id. */
  peerId: string;
  peerName: string;
  callType: 'voice' | 'video';
  direction: 'outgoing' | 'incoming' | 'missed';
  /** In seconds. 0 if nobody answered. */
  duration: number;
  createdAt: string;
}
