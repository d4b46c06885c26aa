import { mediaAdapter } from '@/platform/calls/mediaAdapter';
import type { SignalType } from '../signals/sealedSignal';
import { type Candidate, type Description, MAX_CANDIDATES } from '../signals/signalData';
import { type AudioLevels, audioLevelsFromStats } from './audioLevels';
import type { PeerConfig } from './iceConfig';
import { takingTurns } from './turns';

export type PeerState = 'connecting' | 'connected' | 'interrupted' | 'failed';

interface PeerSessionOptions {
  /** If both devices send an offer at the same time, the polite one drops its own. */
  polite: boolean;
  config: PeerConfig;
  /** Has the tracks that are sent. */
  localStream: MediaStream;
  /** Sends a signal, which can be lost. */
  send(type: SignalType, data: object): void;
  onRemoteStream(): void;
  onConnectionChange(state: PeerState): void;
}

const MAX_ICE_RESTARTS = 3;
const DISCONNECT_GRACE_MS = 3000;
const RESTART_CHECK_MS = 8000;
const CANDIDATE_BATCH_MS = 120;
const REPEAT_MS = 2500;

/**
 * An RTP extension that only Firefox offers. When video is added, Firefox gives the extension a
 * number that Chromium uses for another one, and Chromium then refuses every later offer.
 */
const CSRC_LEVELS = /^a=extmap:\S+ urn:ietf:params:rtp-hdrext:csrc-audio-level.*\r?\n/gm;

type Timer = ReturnType<typeof setTimeout> | undefined;

/**
 * The connection to one other device. It is renegotiated when the network path or a track changes.
 */
export class PeerSession {
  state: PeerState = 'connecting';
  remoteStream: MediaStream | null = null;
  readonly #options: PeerSessionOptions;
  readonly #connection: RTCPeerConnection;
  readonly #inTurn = takingTurns(({ message }) => {
    if (!this.#isClosed) console.info('[Calls] signal handling failed:', message);
  });
  #soundSender: RTCRtpSender | undefined;
  #videoSender: RTCRtpSender | undefined;
  #isClosed = false;

  /** This device's offer, until it is answered. */
  #offer: (Description & { isRestart: boolean }) | null = null;
  /** Why another offer has to follow the current one. Null if none has to. */
  #wish: 'tracks' | 'restart' | null = null;
  /**
   * Both devices repeat signals. These fields show whether an offer or an answer was already
   * handled.
   */
  #answered: { offer: string; answer: Description } | null = null;
  #lastAnswer = '';

  #candidates: Candidate[] = [];
  #unsentCandidates: Candidate[] = [];
  #earlyCandidates: Candidate[] = [];

  #restarts = 0;
  #batchTimer: Timer;
  #restartTimer: Timer;
  readonly #repeatTimer = setInterval(() => this.repeat(), REPEAT_MS);

  constructor(options: PeerSessionOptions) {
    this.#options = options;
    const connection = mediaAdapter.createPeer(options.config);
    this.#connection = connection;
    connection.onicecandidate = ({ candidate }) => this.#onLocalCandidate(candidate);
    connection.oniceconnectionstatechange = () => this.#onIceState(connection.iceConnectionState);
    // Only `connectionState` reports that a path is lost for good.
    connection.onconnectionstatechange = () => {
      if (connection.connectionState === 'failed') this.#onIceState('failed');
    };
    connection.ontrack = ({ streams }) => {
      this.remoteStream = streams[0] ?? this.remoteStream;
      options.onRemoteStream();
    };
    for (const track of options.localStream.getTracks()) {
      const sender = connection.addTrack(track, options.localStream);
      if (track.kind === 'video') this.#videoSender = sender;
      else this.#soundSender = sender;
    }
  }

  negotiate(isRestart = false): Promise<void> {
    return this.#inTurn(() => this.#makeOffer(isRestart));
  }

  handleOffer(offer: Description): Promise<void> {
    return this.#inTurn(async () => {
      if (offer.sdp === this.#answered?.offer) return this.#sendAgain(this.#answered.answer);
      if (this.#offer) {
        if (!this.#options.polite) return;
        this.#wish ??= 'tracks';
        this.#offer = null;
        await this.#connection.setLocalDescription({ type: 'rollback' });
      }
      await this.#setRemoteDescription(offer);
      const { sdp = '' } = await this.#connection.createAnswer();
      const answer: Description = { type: 'answer', sdp };
      await this.#connection.setLocalDescription(answer);
      this.#answered = { offer: offer.sdp, answer };
      this.#send('answer', answer);
      await this.#offerWish();
    });
  }

  handleAnswer(answer: Description): Promise<void> {
    return this.#inTurn(async () => {
      if (!this.#offer || answer.sdp === this.#lastAnswer) return;
      await this.#setRemoteDescription(answer);
      // The connection now waits only for candidates, so send them without delay.
      this.#sendBatch();
      this.#lastAnswer = answer.sdp;
      this.#offer = null;
      await this.#offerWish();
    });
  }

  addRemoteCandidates(candidates: Candidate[]): Promise<void> {
    return this.#inTurn(() => this.#addCandidates(candidates));
  }

  /** Only the impolite side restarts, so that two restarts never cross. */
  onRestartRequested(): void {
    if (!this.#options.polite) void this.negotiate(true);
  }

  setMicrophone(track: MediaStreamTrack): Promise<void> {
    return this.#inTurn(() => this.#soundSender?.replaceTrack(track));
  }

  /** Null stops the video. Only the first track needs a new offer. */
  setVideoTrack(track: MediaStreamTrack | null): Promise<void> {
    return this.#inTurn(async () => {
      if (this.#videoSender) return this.#videoSender.replaceTrack(track);
      if (!track) return;
      this.#videoSender = this.#connection.addTrack(track, this.#options.localStream);
      await this.#makeOffer(false);
    });
  }

  /** Repeats signals that the other device seems to have missed. */
  repeat(): void {
    if (this.#offer) this.#sendAgain({ type: 'offer', sdp: this.#offer.sdp });
    else if (this.state === 'connecting' || this.state === 'interrupted') this.#sendAgain();
  }

  async audioLevels(): Promise<AudioLevels> {
    try {
      return audioLevelsFromStats(await this.#connection.getStats());
    } catch {
      return { inbound: 0, outbound: 0 }; // The connection has just been closed.
    }
  }

  close(): void {
    this.#isClosed = true;
    clearTimeout(this.#batchTimer);
    clearTimeout(this.#restartTimer);
    clearInterval(this.#repeatTimer);
    this.#connection.close();
  }

  async #makeOffer(isRestart: boolean): Promise<void> {
    if (this.#offer) {
      if (!isRestart) this.#wish ??= 'tracks';
      else if (!this.#offer.isRestart) this.#wish = 'restart';
      return;
    }
    const { sdp = '' } = await this.#connection.createOffer({
      iceRestart: isRestart,
      // Otherwise a device without a camera would offer only sound, and the answer can't add video.
      offerToReceiveVideo: true,
    });
    await this.#connection.setLocalDescription({ type: 'offer', sdp });
    this.#offer = { type: 'offer', sdp, isRestart };
    this.#send('offer', { type: 'offer', sdp });
  }

  async #offerWish(): Promise<void> {
    const wish = this.#wish;
    this.#wish = null;
    if (wish) await this.#makeOffer(wish === 'restart');
  }

  async #setRemoteDescription({ type, sdp }: Description): Promise<void> {
    await this.#connection.setRemoteDescription({ type, sdp: sdp.replace(CSRC_LEVELS, '') });
    await this.#addCandidates(this.#earlyCandidates.splice(0));
  }

  async #addCandidates(candidates: Candidate[]): Promise<void> {
    if (!this.#connection.remoteDescription) {
      this.#earlyCandidates = [...this.#earlyCandidates, ...candidates].slice(-MAX_CANDIDATES);
      return;
    }
    // Ignore refused candidates, because they belong to a dropped offer or to an earlier path.
    await Promise.allSettled(candidates.map((one) => this.#connection.addIceCandidate(one)));
  }

  #onLocalCandidate(found: RTCIceCandidate | null): void {
    if (!found?.candidate || this.#isClosed) return;
    const { candidate, sdpMid = null, sdpMLineIndex = null } = found;
    const one = { candidate, sdpMid, sdpMLineIndex };
    this.#candidates = [...this.#candidates, one].slice(-MAX_CANDIDATES);
    if (this.#unsentCandidates.push(one) === 1)
      this.#batchTimer = setTimeout(() => this.#sendBatch(), CANDIDATE_BATCH_MS);
  }

  #sendBatch(): void {
    clearTimeout(this.#batchTimer);
    const candidates = this.#unsentCandidates.splice(0);
    if (candidates.length > 0) this.#send('candidates', { candidates });
  }

  #sendAgain(description?: Description): void {
    if (description) this.#send(description.type, description);
    if (this.#candidates.length > 0) this.#send('candidates', { candidates: this.#candidates });
  }

  #send(type: SignalType, data: object): void {
    if (!this.#isClosed) this.#options.send(type, data);
  }

  #onIceState(state: RTCIceConnectionState): void {
    if (this.#isClosed) return;
    if (state === 'connected' || state === 'completed') {
      clearTimeout(this.#restartTimer);
      this.#restarts = 0;
      this.#report('connected');
    } else if (state === 'disconnected' || state === 'failed') {
      if (this.#restarts === 0) this.#restartAfter(state === 'failed' ? 0 : DISCONNECT_GRACE_MS);
      if (this.state === 'connected') this.#report('interrupted');
    }
  }

  /** Restarts the connection after the delay, unless it has recovered by then. */
  #restartAfter(delayMs: number): void {
    clearTimeout(this.#restartTimer);
    this.#restartTimer = setTimeout(() => {
      if (this.#restarts === MAX_ICE_RESTARTS) return this.#report('failed');
      this.#restarts++;
      if (this.#options.polite) this.#send('restart', {});
      else void this.negotiate(true);
      this.#restartAfter(RESTART_CHECK_MS);
    }, delayMs);
  }

  #report(state: PeerState): void {
    if (state === this.state) return;
    this.state = state;
    this.#options.onConnectionChange(state);
  }
}
