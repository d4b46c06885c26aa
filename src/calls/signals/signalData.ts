/**
 * Checks the decrypted content of signals, whose shape nothing has verified so far, and copies
 * just the expected fields into new objects. A bad description is refused as a whole with null,
 * while bad candidates are left out one by one.
 */
export interface Description {
  type: 'offer' | 'answer';
  sdp: string;
}

export interface Candidate {
  candidate: string;
  sdpMid: string | null;
  sdpMLineIndex: number | null;
}

export const MAX_CANDIDATES = 100;
const MAX_SDP_LENGTH = 100_000;
const MAX_CANDIDATE_LENGTH = 2047;

export function parseSdpPayload(data: unknown, expected: Description['type']): Description | null {
  const { type, sdp }: Partial<Description> = data ?? {};
  const isValid = typeof sdp === 'string' && sdp.length > 0 && sdp.length <= MAX_SDP_LENGTH;
  return type === expected && isValid ? { type, sdp } : null;
}

export function parseCandidates(data: unknown): Candidate[] {
  const { candidates }: { candidates?: unknown } = data ?? {};
  if (!Array.isArray(candidates)) return [];
  // The cut comes after the filters, so malformed entries take no places: of 3 bad and 150 good
  // ones, 100 good ones remain.
  return candidates
    .filter((one) => typeof one?.candidate === 'string')
    .filter(({ candidate }) => candidate.length <= MAX_CANDIDATE_LENGTH)
    .slice(0, MAX_CANDIDATES)
    .map(({ candidate, sdpMid, sdpMLineIndex }) => ({
      candidate,
      sdpMid: typeof sdpMid === 'string' ? sdpMid : null,
      sdpMLineIndex: typeof sdpMLineIndex === 'number' ? sdpMLineIndex : null,
    }));
}
