import { create } from 'zustand';
import { onSignedOut } from '@/core/auth/signOutSteps';

interface SpacesHome {
  /** The direct chats are shown instead of a space. */
  home: boolean;
  /** The conversation that is open there. */
  dmId: string | null;
  /** The space whose files are open. */
  filesFor: string | null;
  /** Without a conversation, the one that was open stays. */
  openHome(conversationId?: string | null): void;
  leaveHome(): void;
  openDm(conversationId: string | null): void;
  openFiles(spaceId: string | null): void;
}

/** What the panes of the spaces tab show. It outlives leaving the tab, but not a restart. */
export const useSpacesHome = create<SpacesHome>()((set, get) => ({
  home: false,
  dmId: null,
  filesFor: null,
  openHome: (dmId = get().dmId) => set({ home: true, filesFor: null, dmId }),
  leaveHome: () => set({ home: false }),
  openDm: (dmId) => set({ dmId }),
  openFiles: (filesFor) => set({ filesFor }),
}));

onSignedOut(() => useSpacesHome.setState(useSpacesHome.getInitialState()));
