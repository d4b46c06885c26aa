/**
 * What the phone does for calls, such as recording and ringing. A new one is created when the app
 * restarts.
 */
export class CallFacilities {
  /** Sources that are being captured: microphone, front or back camera, or screen, by track id. */
  readonly captures = new Map<string, 'microphone' | 'user' | 'environment' | 'screen'>();
  sound: 'ringtone' | 'ringback' | null = null;
  /** How long a phone that only vibrates rings, in milliseconds. */
  vibratesForMs = 0;
  /** Where the call's sound is played. Null outside a call. */
  route: 'earpiece' | 'speaker' | 'headset' | null = null;
  hasHeadset = false;
  /** Title of the foreground service that keeps the call running in the background. */
  service: string | null = null;
  /**
   * For each unfinished background task, by id: a function that ends its permission to run timers.
   */
  readonly tasks = new Map<number, () => void>();
}
