/*
 * Shows a post's image in a frame of fixed height and fades it in once a signed address is known.
 * Addresses are kept in a map shared by all instances, renewed before they expire and forgotten
 * when the person signs out.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { serverNow } from '@/core/serverClock';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { useTheme } from '@/theme/ThemeProvider';
import { fadeIn } from '@/ui/motion/entering';
import { MotionView } from '@/ui/motion/Motion';
import { channelRepository, IMAGE_URL_SECONDS } from './channelRepository';

/** Keeps its space while the image loads. */
export function PostImage({ path }: { path: string }) {
  const t = useT();
  const { c } = useTheme();
  const [url, setUrl] = useState<string | null>(null);
  useEffect(() => {
    void addressOf(path).then(setUrl);
  }, [path]);

  return (
    <View
      accessible
      role="img"
      aria-label={t('channels.photoAttached')}
      style={[styles.frame, { backgroundColor: c.raised }]}
    >
      {url && (
        <MotionView style={[StyleSheet.absoluteFill, fadeIn]}>
          <Picture source={url} fit="cover" />
        </MotionView>
      )}
    </View>
  );
}

/**
 * Image addresses by path. They are reused, because the image would be downloaded again from a new
 * address.
 */
const addresses = new Map<string, { url: Promise<string | null>; goodUntil: number }>();
onSignedOut(() => addresses.clear());

/**
 * The map holds the promise and not its result, so images that ask for the same path at the same
 * time share one request.
 */
async function addressOf(path: string): Promise<string | null> {
  let address = addresses.get(path);
  if (!address || address.goodUntil < serverNow()) {
    // With 3600 seconds of validity, an address is reused for 3540 seconds, which leaves a minute
    // to start the download.
    address = {
      url: channelRepository.imageUrl(path),
      goodUntil: serverNow() + (IMAGE_URL_SECONDS - 60) * 1000,
    };
    addresses.set(path, address);
  }
  const url = await address.url;
  // A missing address is not kept, so the next call asks again.
  if (!url) addresses.delete(path);
  return url;
}

const styles = StyleSheet.create({ frame: { height: 240, borderRadius: 14, overflow: 'hidden' } });
