import { realSession, type SessionSnapshot } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import {
  fromRow,
  mayShareOnline,
  type PrivacySettings,
  SETTINGS_COLUMNS,
  toRow,
} from './privacyRules';
import { notePrivacyKnown, privacySnapshot, useSettingsStore } from './settingsStore';

type Listener = (settings: PrivacySettings, previous: PrivacySettings) => void;

const listeners = new Set<Listener>();
/** The account whose settings were loaded since the app started or the person signed in. */
let loadedFor: string | null = null;
onSignedOut(() => {
  loadedFor = null;
});

/**
 * Whether the members of the person's spaces may see that the person is online. False until the
 * settings are loaded, because another device may have switched it off. The demo has nothing to
 * load.
 */
export function mayShowOnlineInSpaces(): boolean {
  const session = realSession();
  return (!session || session.userId === loadedFor) && mayShareOnline(privacySnapshot());
}

/**
 * Calls the listener when a setting changes, and when the settings are loaded for the first time.
 * Returns the function that removes it.
 */
export function onPrivacyChange(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/**
 * Loads the settings that were chosen on any device. If the account has none yet, stores this
 * device's settings for it.
 */
export async function loadPrivacySettings(): Promise<void> {
  const session = realSession();
  if (!session) return;
  const before = JSON.stringify(privacySnapshot());
  const { data: row, error } = await supabase
    .from('user_settings')
    .select(SETTINGS_COLUMNS)
    .eq('user_id', session.userId)
    .maybeSingle();
  if (error) {
    console.warn('[Settings] could not load settings:', error.message);
    return;
  }
  if (!isCurrent(session)) return;
  // The person has changed a setting since the request, so this response is outdated.
  if (JSON.stringify(privacySnapshot()) !== before) return loadPrivacySettings();
  notePrivacyKnown();
  const isFirst = loadedFor !== session.userId;
  loadedFor = session.userId;
  apply(row ? fromRow(row as unknown as Record<string, unknown>) : {}, isFirst);
  if (!row) await createRow(session);
}

/** Changes the backend first, because it decides what others see. */
export async function updatePrivacySettings(changes: Partial<PrivacySettings>): Promise<void> {
  const session = realSession();
  if (session) {
    const { data: updated } = await supabase
      .from('user_settings')
      .update(toRow(changes))
      .eq('user_id', session.userId)
      .select('user_id')
      .throwOnError();
    if (updated.length === 0)
      await supabase
        .from('user_settings')
        .upsert({ user_id: session.userId, ...toRow({ ...privacySnapshot(), ...changes }) })
        .throwOnError();
    if (!isCurrent(session)) return;
  }
  apply(changes);
}

async function createRow({ userId }: SessionSnapshot): Promise<void> {
  // Another start of the app may be creating it, too.
  const { error } = await supabase
    .from('user_settings')
    .upsert(
      { user_id: userId, ...toRow(privacySnapshot()) },
      { onConflict: 'user_id', ignoreDuplicates: true },
    );
  if (error) console.warn('[Settings] could not create settings:', error.message);
}

function apply(changes: Partial<PrivacySettings>, isFirst = false): void {
  const previous = privacySnapshot();
  useSettingsStore.getState().set(changes);
  const settings = privacySnapshot();
  if (!isFirst && JSON.stringify(settings) === JSON.stringify(previous)) return;
  for (const tell of listeners) tell(settings, previous);
}

const isCurrent = ({ userId }: SessionSnapshot): boolean => realSession()?.userId === userId;
