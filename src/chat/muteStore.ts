import { create } from 'zustand';
import { realSession } from '@/core/auth/session';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';
import { isMutedUntil, type MuteChoice, muteLabel, muteUntilFor } from './muteRules';

/** Ends of mutes by conversation id. Chats without an entry are not muted. */
type Mutes = Record<string, string>;

interface MuteState {
  mutes: Mutes;
  /** Loads the mutes that this account has set on any of its devices. */
  load(): Promise<void>;
  setMute(conversationId: string, choice: MuteChoice): Promise<void>;
  reset(): void;
}

export const useMuteStore = create<MuteState>()((set, get) => ({
  mutes: {},

  async load() {
    if (!realSession()) return;
    const before = get().mutes;
    const { data, error } = await supabase.rpc('get_conversation_mutes');
    if (error) {
      console.warn('[Mute] could not load mutes:', error.message);
      return;
    }
    // Ignore the answer if the person has changed a mute since then, or another account has signed
    // in.
    if (get().mutes !== before) return;
    const rows: { conversation_id: string; muted_until: string }[] = data ?? [];
    set({ mutes: Object.fromEntries(rows.map((row) => [row.conversation_id, row.muted_until])) });
  },

  async setMute(conversationId, choice) {
    const session = realSession();
    const wanted = muteUntilFor(choice, serverNow());
    const end = session ? await storeMute(conversationId, wanted) : wanted;
    if (realSession()?.userId !== session?.userId) return;
    set(({ mutes }) => ({ mutes: withMute(mutes, conversationId, end) }));
  },

  reset: () => set({ mutes: {} }),
}));

onSignedOut(() => useMuteStore.getState().reset());

/** Whether a chat is muted, for notifications. */
export const isConversationMuted = (conversationId: string): boolean =>
  isMutedUntil(useMuteStore.getState().mutes[conversationId], serverNow());

export function useConversationMute(conversationId: string) {
  const mutedUntil = useMuteStore(({ mutes }) => mutes[conversationId] ?? null);
  const setMute = useMuteStore((state) => state.setMute);
  return {
    mutedUntil,
    // Checked inside the selector, which runs at every render, because a mute ends by itself.
    isMuted: useMuteStore(({ mutes }) => isMutedUntil(mutes[conversationId], serverNow())),
    label: useMuteStore(({ mutes }) => muteLabel(mutes[conversationId], serverNow())),
    mute: (choice: MuteChoice) => setMute(conversationId, choice),
    unmute: () => setMute(conversationId, 'off'),
  };
}

/** Stores a mute, and returns its end as the backend has decided. */
async function storeMute(conversationId: string, until: string | null): Promise<string | null> {
  const { data } = await supabase
    .rpc('mute_conversation', { p_conversation_id: conversationId, p_until: until })
    .throwOnError();
  return data;
}

function withMute(mutes: Mutes, conversationId: string, end: string | null): Mutes {
  const { [conversationId]: _, ...others } = mutes;
  return end ? { ...others, [conversationId]: end } : others;
}
