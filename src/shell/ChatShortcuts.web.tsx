/** A browser has no icon that could hold them, and a start without the code of chats is lighter. */
export const ChatShortcuts = () => null;
