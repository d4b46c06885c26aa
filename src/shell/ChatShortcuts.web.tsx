/** Browsers have no app icon with a menu. Without the code of chats, the app also starts faster. */
export const ChatShortcuts = () => null;
