/** What the phone does for a call. It ends with the app. */
export class CallFacilities {
  /** The tracks that hold a microphone, a camera or the screen, by id. */
  readonly captures = new Map<string, 'microphone' | 'user' | 'environment' | 'screen'>();
  sound: 'ringtone' | 'ringback' | null = null;
  /** After so long a phone that only vibrates has stopped ringing. */
  vibratesForMs = 0;
  /** Null outside a call. */
  route: 'earpiece' | 'speaker' | 'headset' | null = null;
  hasHeadset = false;
  /** The title of the service that keeps the call alive. */
  service: string | null = null;
  /** Ends for each unfinished task the running of timers in the background, by id. */
  readonly tasks = new Map<number, () => void>();
}
