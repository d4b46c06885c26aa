/*
 * Feeds a `PeerSession` an offer that reuses extension number 2, on a connection patched to reject
 * that reuse as Chromium does, and expects an answer to be sent.
 */
import { expect, test, vi } from 'vitest';
import { mediaAdapter } from '@/platform/calls/mediaAdapter';
import { PeerSession } from './peerSession';

/**
 * Firefox's offer in a call that Chromium has started. In Chromium, extension 2 is "abs-send-time".
 */
const FIREFOX_ADDS_ITS_PICTURE = [
  'm=audio 9 UDP/TLS/RTP/SAVPF 111 9 0 8 126',
  'a=extmap:1 urn:ietf:params:rtp-hdrext:ssrc-audio-level',
  'a=extmap:2/recvonly urn:ietf:params:rtp-hdrext:csrc-audio-level',
  'a=extmap:4 urn:ietf:params:rtp-hdrext:sdes:mid',
  'm=video 9 UDP/TLS/RTP/SAVPF 120 124 121 125',
  '',
].join('\r\n');

test('an offer from Firefox that adds video to a call is answered', async () => {
  const connection = mediaAdapter.createPeer({ iceServers: [], iceTransportPolicy: 'all' });
  // The session creates its own connection, so this hands it the one patched below.
  vi.spyOn(mediaAdapter, 'createPeer').mockReturnValue(connection);
  const take = connection.setRemoteDescription.bind(connection);
  connection.setRemoteDescription = async (description) => {
    // The lookahead stops at the line's end, so `extmap:2/recvonly` with csrc-audio-level throws
    // unless the session has removed that line.
    if (/extmap:2\b(?!.*abs-send-time)/.test(`${description.sdp}`))
      throw new Error('RTP extension ID reassignment');
    await take(description);
  };
  const send = vi.fn();
  const session = new PeerSession({
    polite: true,
    config: { iceServers: [], iceTransportPolicy: 'all' },
    localStream: await mediaAdapter.getUserMedia(false),
    send,
    onRemoteStream() {},
    onConnectionChange() {},
  });
  await session.handleOffer({ type: 'offer', sdp: FIREFOX_ADDS_ITS_PICTURE });
  // The answer is sent only after `setRemoteDescription` has succeeded.
  expect(send).toHaveBeenCalledWith('answer', expect.anything());
  // Clears the repeat interval, which starts with the session.
  session.close();
});
