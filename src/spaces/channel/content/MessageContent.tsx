/*
 * Renders the body of a message. Content that parses as a GIF or sticker is shown as media and
 * nothing else. Other content is split by `messageBlocks` into code and paragraphs, and each token
 * of a paragraph becomes a `MarkupPiece` nested in one `Text`, so that the words flow together.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { canHover } from '@/ui/useLayout';
import { spacesStyles } from '../../kit/tokens';
import { parseSpaceMedia } from '../../model/spaceMedia';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { SpaceMediaView } from '../media/SpaceMediaView';
import { MarkupPiece, type MarkupPlace } from './MarkupPiece';
import { isEmojiOnly, messageBlocks } from './messageBlocks';

interface MessageContentProps extends MarkupPlace {
  content: string;
  edited?: boolean;
}

/** The text of a message with its markup, or the GIF or sticker that it is. */
export function MessageContent({ content, edited, ...place }: MessageContentProps) {
  const t = useT();
  const styles = useStyles();
  // The hooks stand before the early return for media, because React needs them to run in the same
  // order on each render.
  const fontSize = useSpacesPrefs((prefs) => prefs.fontSize);

  const media = parseSpaceMedia(content);
  if (media)
    return (
      <View style={styles.media}>
        <SpaceMediaView media={media} />
      </View>
    );

  const blocks = messageBlocks(content);
  // A message of a few emoji has a fixed size and ignores the preference. For other text the line
  // height follows the font: a size of 16 gives 23.2, rounded to 23.
  const size = isEmojiOnly(content)
    ? styles.emoji
    : { fontSize, lineHeight: Math.round(fontSize * 1.45) };
  const mark = edited && <Text style={styles.edited}>({t('thread.edited')})</Text>;
  // A single paragraph takes the edited mark at the end of its last line. With several blocks, a
  // lone code block or no block at all, the mark goes below.
  const isOneParagraph = blocks.length === 1 && blocks.every((block) => 'pieces' in block);
  // On touch screens, selecting text would block the long press that opens the message's actions.
  const selectable = canHover();

  return (
    <View style={styles.blocks}>
      {blocks.map((block, index) =>
        'code' in block ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: parts of a text have only their place
          <Text key={index} selectable={selectable} style={styles.code}>
            {block.code}
          </Text>
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          <Text key={index} selectable={selectable} style={[styles.paragraph, size]}>
            {block.pieces.map((token, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: as above
              <MarkupPiece key={index} token={token} {...place} />
            ))}
            {isOneParagraph && mark && <> {mark}</>}
          </Text>
        ),
      )}
      {!isOneParagraph && mark}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  media: { marginTop: 4, alignItems: 'flex-start' },
  blocks: { gap: 4 },
  paragraph: { color: S.text, fontFamily: S.font.body },
  emoji: { fontSize: 38, lineHeight: 46 },
  code: {
    padding: 10,
    borderRadius: 4,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    color: S.text,
    fontFamily: S.font.mono,
    fontSize: 13,
    lineHeight: 19,
  },
  edited: { color: S.text3, fontSize: 11 },
}));
