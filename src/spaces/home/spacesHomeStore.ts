import { create } from 'zustand';
import { onSignedOut } from '@/core/auth/signOutSteps';

interface SpacesHome {
  /** The person's chats are shown instead of a space. */
  home: boolean;
  /** The chat that is open beside the list of chats. */
  dmId: string | null;
  /** The space whose files are open. */
  filesFor: string | null;
  /** Shows the chats. Without an id, the last open chat stays open. */
  openHome(conversationId?: string | null): void;
  leaveHome(): void;
  openDm(conversationId: string | null): void;
  openFiles(spaceId: string | null): void;
}

/**
 * What the panes of the spaces tab show. Kept when the person leaves the tab, but not after a
 * restart.
 */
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
