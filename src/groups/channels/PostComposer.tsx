/*
 * Renders the bar where a person writes a channel post with an optional image, and sends it
 * through the channels store. Text and image live in component state, and the image is a local
 * file that is deleted once the state lets go of it. Sending clears both only after the store's
 * call resolves, so a failure leaves them ready for a retry. A ref remembers the attempted post,
 * which lets an unchanged retry go out under the same id.
 */
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { generateUUID } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { fileAt } from '@/platform/storage/files';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { KEEP_FOCUS } from '@/ui/keepFocus';
import { MessageInput } from '@/ui/MessageInput';
import { orTell } from '@/ui/orTell';
import { useAction } from '@/ui/useAction';
import { MAX_POST_LENGTH } from './channelModel';
import type { NewPost, PostImage } from './channelRepository';
import { useChannelsStore } from './channelsStore';
import { pickPostImage } from './pickPostImage';

interface PostComposerProps {
  channelId: string;
  onPosting: () => void;
}

/** Keeps the text and the image if posting fails. */
export function PostComposer({ channelId, onPosting }: PostComposerProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { isBusy, run } = useAction();
  const [text, setText] = useState('');
  const [image, setImage] = useState<PostImage | null>(null);
  // The last post that was tried but not confirmed. It is a ref because changing it must not
  // render anything.
  const unconfirmed = useRef<NewPost | null>(null);
  // Spaces alone don't count as content, but an image without text does.
  const hasContent = text.trim() !== '' || image !== null;

  // The cleanup deletes the file of the image it was created for, so it runs when the image is
  // replaced, removed or posted, and when the composer unmounts.
  useEffect(() => {
    if (image) return () => void fileAt(image.uri).delete();
  }, [image]);

  // If nothing was picked, the image that is already attached stays.
  async function attach() {
    const picked = await pickPostImage();
    if (picked) setImage(picked);
  }

  async function publish() {
    onPosting();
    // The text is compared exactly and the image by reference. If "Rain" fails and is sent again
    // unchanged, it keeps its id, while "Rain!" or a newly picked image gets a new one.
    const isSame = unconfirmed.current?.body === text && unconfirmed.current.image === image;
    unconfirmed.current = (isSame && unconfirmed.current) || {
      id: generateUUID(),
      body: text,
      image,
    };
    // A rejection leaves the function here, so the lines below run only for a stored post.
    await useChannelsStore.getState().publish(channelId, unconfirmed.current);
    // Without this, writing the same text again later would reuse the stored post's id and add no
    // second post.
    unconfirmed.current = null;
    // Keep what the person has typed while the post was being sent.
    setText((now) => (now.startsWith(text) ? now.slice(text.length) : now));
    // Also triggers the effect's cleanup, which must not delete the file before the upload has
    // read it.
    setImage(null);
  }

  return (
    <View style={styles.bar}>
      <View style={styles.column}>
        {image && (
          <View style={styles.attachment}>
            <View style={styles.thumbnail}>
              <Picture source={image.uri} fit="cover" />
            </View>
            <Text style={styles.caption}>{t('channels.photoAttached')}</Text>
            <IconButton
              icon="close"
              label={t('channels.removePhoto')}
              disabled={isBusy}
              onPress={() => setImage(null)}
            />
          </View>
        )}
        <View style={styles.line}>
          <IconButton
            icon="image"
            label={t('channels.addPhoto')}
            disabled={isBusy}
            onPress={() => orTell('channels.photoFailed', attach())}
          />
          <View style={styles.field}>
            <MessageInput
              value={text}
              onChangeText={setText}
              maxLength={MAX_POST_LENGTH}
              aria-label={t('channels.postPlaceholder')}
              placeholder={t('channels.postPlaceholder')}
              placeholderTextColor={c.placeholder}
              selectionColor={c.accent}
              style={styles.input}
            />
          </View>
          <View {...KEEP_FOCUS}>
            <IconButton
              icon="send"
              label={t('channels.post')}
              variant={hasContent ? 'brass' : 'filled'}
              disabled={isBusy || !hasContent}
              onPress={() => run('channels.postFailed', publish)}
            />
          </View>
        </View>
      </View>
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  bar: { alignItems: 'center', borderTopWidth: 1, borderColor: c.line },
  column: { width: '100%', maxWidth: 680, gap: 10, padding: 12 },
  attachment: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  thumbnail: {
    width: 52,
    height: 52,
    borderRadius: 12,
    overflow: 'hidden',
    backgroundColor: c.raised,
  },
  caption: { ...type.caption, flex: 1 },
  line: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  field: {
    flex: 1,
    flexDirection: 'row',
    paddingHorizontal: 14,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.raised,
  },
  input: {
    ...type.body,
    flex: 1,
    minHeight: 42,
    maxHeight: 120,
    paddingVertical: 10,
    paddingHorizontal: 0,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
}));
