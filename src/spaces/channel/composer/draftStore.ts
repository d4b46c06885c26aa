import { create } from 'zustand';
import { onSignedOut, onSignOut } from '@/core/auth/signOutSteps';
import { generateUUID } from '@/core/backend';
import { mayShowTyping } from '@/core/settings/settingsStore';
import { t } from '@/i18n/translate';
import { pickPhoto } from '@/platform/media/mediaPicker';
import { onForegroundChange } from '@/platform/system/appState';
import { convertEmoticons } from '../../model/emoticons';
import type { PreviewLookups } from '../../model/markup';
import { MAX_MESSAGE_LENGTH, type SpaceAttachment } from '../../model/message';
import { mediaToken, type SpaceMedia } from '../../model/spaceMedia';
import { dropPicked } from '../../state/files/dropPicked';
import { getPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { forgetUnsent, keepDrafts, useUnsent, type WrittenText } from '../../state/unsentStore';
import { useMediaShelf } from '../media/mediaShelf';
import { asWritten, withMentionTokens } from './mentions';

/** Only the text is kept after the app ends, not the attachments. */
export interface Draft extends WrittenText {
  attachments: SpaceAttachment[];
  /** When slow mode allows the next message, in milliseconds since 1970. */
  waitUntil: number;
  typingToldAt: number;
}

/** Where to send a message, and how long the person then has to wait before the next. */
export interface Destination {
  channelId: string;
  replyToId?: string;
  slowmodeSec: number;
}

const TYPING_REPEAT_MS = 7000;
const SAVE_DELAY_MS = 300;
const UNWRITTEN = { text: '', tokensByInsert: {}, attachments: [], lostPhotos: 0 };
const NO_DRAFT: Draft = { ...UNWRITTEN, waitUntil: 0, typingToldAt: 0 };

/** Drafts that were changed since the app started, by channel id. */
const useDrafts = create<Record<string, Draft>>()(() => ({}));
let saving: ReturnType<typeof setTimeout> | undefined;

function save() {
  clearTimeout(saving);
  const written = Object.entries(useDrafts.getState()).map(
    ([channelId, { text, tokensByInsert, attachments, lostPhotos }]) => [
      channelId,
      { text, tokensByInsert, lostPhotos: lostPhotos + attachments.length },
    ],
  );
  keepDrafts(Object.fromEntries(written));
}

onSignOut(save);
// Save at once, because an app in the background or a page that is reloaded may never run again.
onForegroundChange(save);
onSignedOut(() => {
  clearTimeout(saving);
  const drafts = Object.values(useDrafts.getState());
  useDrafts.setState({}, true);
  return dropPicked(drafts.flatMap(({ attachments }) => attachments));
});

export function useDraft(channelId: string): Draft {
  const draft = useDrafts((drafts) => drafts[channelId]);
  const kept = useUnsent(({ drafts }) => drafts[channelId]);
  return draft ?? { ...NO_DRAFT, ...kept };
}

export const draftOf = (channelId: string): Draft =>
  useDrafts.getState()[channelId] ?? { ...NO_DRAFT, ...useUnsent.getState().drafts[channelId] };

export function changeDraft(channelId: string, change: Partial<Draft>): void {
  useDrafts.setState({ [channelId]: { ...draftOf(channelId), ...change } });
  clearTimeout(saving);
  saving = setTimeout(save, SAVE_DELAY_MS);
}

export function typeText(channelId: string, text: string): void {
  const now = Date.now();
  const tells =
    text !== '' &&
    getPrefs().sendTyping &&
    mayShowTyping() &&
    now - draftOf(channelId).typingToldAt > TYPING_REPEAT_MS;
  changeDraft(channelId, tells ? { text, typingToldAt: now } : { text });
  if (tells) useSpacesStore.getState().backend?.sendTyping(channelId);
}

export async function pickImage(channelId: string): Promise<void> {
  const { backend, run } = useSpacesStore.getState();
  const photo = backend && (await run(pickPhoto));
  if (!photo) return;
  const { uri: url, fileName = 'image.jpg', mimeType = 'image/jpeg', size, width, height } = photo;
  const attachment = {
    id: generateUUID(),
    url,
    name: fileName,
    mime: mimeType,
    size,
    width,
    height,
  };
  const { attachments, lostPhotos } = draftOf(channelId);
  changeDraft(channelId, {
    attachments: [...attachments, attachment],
    lostPhotos: Math.max(0, lostPhotos - 1),
  });
}

export function removeImage(channelId: string, image: SpaceAttachment): void {
  const attachments = draftOf(channelId).attachments.filter((other) => other !== image);
  changeDraft(channelId, { attachments });
  void dropPicked([image]);
}

/**
 * Puts messages with photos that were not sent before the app ended back into the draft. Skips
 * messages that the loaded channel shows. Returns whether there were any.
 */
export function takeBackUnsent(channelId: string, lookups: PreviewLookups): boolean {
  const shown = useSpacesStore.getState().messages[channelId]?.items ?? [];
  const unsent = useUnsent.getState().messages.filter(
    (message) =>
      message.channelId === channelId &&
      message.attachments.length > 0 &&
      // Messages in the list are still being sent, or can be sent again from there.
      !shown.some(({ id }) => id === message.id),
  );
  for (const { id, content, attachments } of unsent) {
    const draft = draftOf(channelId);
    const { text, tokensByInsert } = asWritten(content, lookups);
    changeDraft(channelId, {
      text: [draft.text, text].filter(Boolean).join('\n'),
      tokensByInsert: { ...draft.tokensByInsert, ...tokensByInsert },
      lostPhotos: draft.lostPhotos + attachments.length,
    });
    save();
    forgetUnsent(id);
    void dropPicked(attachments);
  }
  return unsent.length > 0;
}

/** Returns false if nothing was sent. The draft then stays as it is. */
export function sendDraft(to: Destination): boolean {
  const { text, tokensByInsert, attachments } = draftOf(to.channelId);
  const marked = withMentionTokens(text.trim(), tokensByInsert);
  const content = getPrefs().convertEmoticons ? convertEmoticons(marked) : marked;
  if (content === '' && attachments.length === 0) return false;
  // Check the length again, because a mention's token is longer than the name in the text field.
  if (content.length > MAX_MESSAGE_LENGTH) {
    useSpacesStore.getState().toast(t('thread.textCutBody', { count: MAX_MESSAGE_LENGTH }));
    return false;
  }
  if (!send(to, content, attachments)) return false;
  changeDraft(to.channelId, UNWRITTEN);
  save();
  return true;
}

/** Sends a GIF or sticker as its own message. The draft stays. */
export function sendMedia(to: Destination, media: SpaceMedia): boolean {
  if (!send(to, mediaToken(media), [])) return false;
  useMediaShelf.getState().addRecent(media);
  return true;
}

function send(
  { channelId, replyToId, slowmodeSec }: Destination,
  content: string,
  attachments: SpaceAttachment[],
): boolean {
  const { backend, me, sendMessage } = useSpacesStore.getState();
  const now = Date.now();
  if (!backend || !me || (slowmodeSec > 0 && now < draftOf(channelId).waitUntil)) return false;
  // Reset `typingToldAt`, because the message ends the typing indicator for other members.
  changeDraft(channelId, { waitUntil: now + slowmodeSec * 1000, typingToldAt: 0 });
  void sendMessage(channelId, content, replyToId, attachments);
  return true;
}
