/*
 * Keeps the server's last seen time current and joins the person's presence topic while the app is
 * in the foreground. After start, changes of foreground and privacy drive everything: the
 * heartbeat marks whether the app is visible, and #showOnline compares it with the settings to
 * join or leave. Last seen and online status are updated separately, so hiding one doesn't stop
 * the other.
 */
import { supabase } from '@/core/backend';
import { LiveTopic } from '@/core/liveTopic';
import { serverNow } from '@/core/serverClock';
import { mayShareOnline } from '@/core/settings/privacyRules';
import { onPrivacyChange } from '@/core/settings/privacyService';
import { privacySnapshot } from '@/core/settings/settingsStore';
import { isInForeground, onForegroundChange } from '@/platform/system/appState';

const HEARTBEAT_MS = 60_000;

/** The topic on which a person's devices show that they are online. */
export const presenceTopic = (userId: string): string => `presence:${userId}`;

/**
 * Shows others that this person is online or when they last were, as far as the privacy settings
 * allow.
 */
export class PresenceService {
  #account: { userId: string; deviceId: string } | null = null;
  /** Runs while the app is in the foreground. */
  #heartbeat: ReturnType<typeof setInterval> | null = null;
  /**
   * Null while nothing is shown. Kept between calls so that the device joins only once.
   */
  #topic: LiveTopic | null = null;
  #subscriptions: (() => void)[] = [];

  start(userId: string, deviceId: string): void {
    // Starting again with the same account and device changes nothing. Any other pair first ends
    // the old subscriptions and topic.
    if (this.#account?.userId === userId && this.#account.deviceId === deviceId) return;
    this.stop();
    this.#account = { userId, deviceId };
    this.#subscriptions = [
      onForegroundChange((inForeground) => (inForeground ? this.#appear() : this.#disappear())),
      onPrivacyChange((settings, previous) => {
        if (settings.showOnline !== previous.showOnline) this.#showOnline();
        if (settings.lastSeen !== previous.lastSeen) this.#touch();
      }),
    ];
    // The app may already be in the foreground, with no change to wait for.
    if (isInForeground()) this.#appear();
  }

  stop(): void {
    for (const end of this.#subscriptions) end();
    this.#subscriptions = [];
    this.#disappear();
    this.#account = null;
  }

  #appear(): void {
    // A running heartbeat means that the device has already appeared, so a repeated signal can't
    // start a second timer.
    if (this.#heartbeat) return;
    this.#heartbeat = setInterval(() => this.#touch(), HEARTBEAT_MS);
    this.#touch();
    this.#showOnline();
  }

  #disappear(): void {
    if (!this.#heartbeat) return;
    clearInterval(this.#heartbeat);
    // Cleared before #showOnline runs, because that method reads it to decide whether to leave the
    // topic.
    this.#heartbeat = null;
    this.#touch();
    this.#showOnline();
  }

  async #touch(): Promise<void> {
    const { error } = await supabase.rpc('touch_last_seen');
    // A failure is only logged. While the app stays in the foreground, the next heartbeat tries
    // again.
    if (error) console.warn('[Presence] last seen update failed:', error.message);
  }

  /** Starts or stops showing that this person is online. */
  #showOnline(): void {
    const isShown = this.#heartbeat !== null && mayShareOnline(privacySnapshot());
    if (!isShown) {
      this.#topic?.leave();
      this.#topic = null;
    } else if (this.#account) {
      const { userId, deviceId } = this.#account;
      this.#topic ??= new LiveTopic(
        presenceTopic(userId),
        {
          onLost: (reason) => console.warn('[Presence] could not join own presence topic', reason),
        },
        deviceId,
      );
      this.#topic.show({ online_at: new Date(serverNow()).toISOString() });
    }
  }
}

export const presenceService = new PresenceService();
