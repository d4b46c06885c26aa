/*
 * Draws a document as a row with an icon, its name, its size and a state, and opens it after a
 * tap. One nullable number controls the drawing: null shows the file icon and the invitation to
 * tap, and a number shows a spinner, a percentage and a bar. While the repository works, it
 * reports a phase and a fraction, which `shareOf` joins into that number.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import { t as translate, useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { Icon } from '@/ui/icons/Icon';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';
import { mediaRepository } from '../mediaRepository';
import { formatBytes } from '../uploadLimit';
import type { AttachmentProps } from './attachmentProps';
import { percentText } from './ProgressBadge';
import { shareOf } from './useDecryptedMedia';

/** A document in its message. A tap opens it in an app that the person chooses. */
export function DocumentAttachment({ media, caption, isOwn, onLongPress }: AttachmentProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  /** From 0 to 1 while the document is being opened, otherwise null. */
  const [progress, setProgress] = useState<number | null>(null);

  async function open() {
    // Further taps do nothing while the document is being opened. The comparison is with null,
    // because 0 already means busy.
    if (progress !== null) return;
    // Shows the spinner at once, before the repository makes its first report.
    setProgress(0);
    try {
      await mediaRepository.openDocument(media, {
        // Half of the download gives 0.4, and half of the decryption gives 0.9, so the bar
        // continues from one phase to the next.
        onProgress: (phase, fraction) => setProgress(shareOf(phase, fraction)),
      });
    } catch (error) {
      // The error ends here as a message and isn't thrown again, so the line after it still runs.
      notify(translate('media.openFailed'), friendlyError(error));
    }
    // Reached after success and after failure. If the number stayed, the check at the top would
    // ignore later taps.
    setProgress(null);
  }

  // `||` skips empty strings as well as missing ones. The tag is taken from the same text, so a
  // caption that replaces the file name also supplies the tag.
  const name = media.fileName || caption || t('preview.document');
  const tag = tagOf(name);
  const state = progress === null ? t('media.tapOpen') : percentText(progress);
  const ink = isOwn ? c.onMine : c.accentText;
  return (
    <Pressy
      onPress={open}
      onLongPress={onLongPress}
      delayLongPress={280}
      aria-label={t('media.documentA11y', { name })}
      aria-busy={progress !== null}
      scaleTo={0.985}
      style={styles.row}
    >
      <View style={[styles.tile, isOwn && styles.ownTile]}>
        {progress === null ? (
          <Icon name="file" size={22} color={ink} />
        ) : (
          <Spinner size="small" color={ink} />
        )}
        {tag !== '' && <Text style={[styles.tag, { color: ink }]}>{tag}</Text>}
      </View>
      <View style={styles.words}>
        <Text numberOfLines={2} style={[styles.name, isOwn && { color: c.onMine }]}>
          {name}
        </Text>
        <Text style={[styles.state, isOwn && { color: c.mineMeta }]}>
          {[formatBytes(media.size), state].filter(Boolean).join(' · ')}
        </Text>
        {progress !== null && (
          <View style={styles.track}>
            <View style={[styles.bar, { width: `${progress * 100}%`, backgroundColor: ink }]} />
          </View>
        )}
      </View>
    </Pressy>
  );
}

/** The file extension for the document's icon, with at most five letters. */
export const tagOf = (name: string): string =>
  (/\.([^.]*)$/.exec(name)?.[1] ?? '').toUpperCase().slice(0, 5);

/**
 * The width of `bar` is a percentage of `track`, which cuts it off at its own rounded corners.
 */
const useStyles = makeStyles((c, type, f) => ({
  row: { width: 260, maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: 12 },
  tile: {
    width: 48,
    height: 54,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
    borderRadius: 12,
    backgroundColor: c.accentTint2,
  },
  ownTile: { backgroundColor: 'rgba(0,0,0,0.22)' },
  tag: { ...type.small, fontFamily: f.mono, fontSize: 9, lineHeight: 11 },
  words: { flex: 1, gap: 2 },
  name: { ...type.body, fontFamily: f.medium },
  state: type.caption,
  track: {
    height: 3,
    marginTop: 3,
    borderRadius: 1.5,
    overflow: 'hidden',
    backgroundColor: c.line3,
  },
  bar: { height: 3 },
}));
