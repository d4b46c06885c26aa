/*
 * Turns a draft into the content of a story. Text becomes a payload directly, while media is
 * uploaded first and the payload carries the result of that upload.
 */
import { tx } from '@/i18n/phrases';
import { type PickedStoryMedia, uploadStoryMedia } from './storyMedia';
import {
  firstOf,
  MAX_STORY_CAPTION,
  MAX_STORY_PROMPT,
  MAX_STORY_TEXT,
  type StoryFont,
  type StoryPayload,
} from './storyPayload';

/** A story that is not posted yet, with the texts as the person has typed them. */
export type StoryDraft = { prompt?: string } & (
  | { kind: 'text'; text: string; bg: string; font: StoryFont }
  | { kind: 'media'; media: PickedStoryMedia; caption?: string }
);

export type PostStage = 'uploading' | 'encrypting' | 'sending';
export type OnStage = (stage: PostStage) => void;

/** Returns the content to encrypt. Checks the draft before it uploads the file. */
export async function payloadOf(
  draft: StoryDraft,
  storyId: string,
  onStage?: OnStage,
): Promise<StoryPayload> {
  // A missing or empty prompt ends up as undefined, not as an empty string.
  const prompt = firstOf(draft.prompt ?? '', MAX_STORY_PROMPT) || undefined;
  if (draft.kind === 'text') {
    const text = draft.text.trim();
    if (!text) throw new Error('Write something first.');
    // The limit applies to the trimmed text and counts UTF-16 units, so one emoji can use two or
    // more.
    if (text.length > MAX_STORY_TEXT)
      throw new Error(tx('Text stories can be up to {{max}} characters.', { max: MAX_STORY_TEXT }));
    return { t: 'story', kind: 'text', text, bg: draft.bg, font: draft.font, prompt };
  }

  // A caption of only spaces becomes undefined, so it skips the length check.
  const caption = draft.caption?.trim() || undefined;
  if (caption && caption.length > MAX_STORY_CAPTION)
    throw new Error(tx('Captions can be up to {{max}} characters.', { max: MAX_STORY_CAPTION }));
  onStage?.('uploading');
  const media = await uploadStoryMedia(draft.media, storyId);
  return { t: 'story', kind: draft.media.kind, caption, media, prompt };
}
