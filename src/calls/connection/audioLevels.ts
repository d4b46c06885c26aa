export interface AudioLevels {
  /** Loudness of the sound that the other device sends, from 0 to 1. */
  inbound: number;
  /** Loudness of this device's microphone, from 0 to 1. */
  outbound: number;
}

export function audioLevelsFromStats(stats: RTCStatsReport): AudioLevels {
  const levels = { inbound: 0, outbound: 0 };
  stats.forEach(({ type, kind, audioLevel }) => {
    if (kind !== 'audio' || typeof audioLevel !== 'number') return;
    const level = Math.min(1, audioLevel);
    if (type === 'inbound-rtp') levels.inbound = Math.max(levels.inbound, level);
    if (type === 'media-source') levels.outbound = Math.max(levels.outbound, level);
  });
  return levels;
}
