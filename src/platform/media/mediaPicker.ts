import { type DocumentPickerAsset, getDocumentAsync } from 'expo-document-picker';
import {
  type ImagePickerAsset,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
} from 'expo-image-picker';
import { fileAt } from '@/platform/storage/files';
import { callHolds, NOT_DURING_A_CALL } from './callHold';
import type { PickedFile } from './pickedFile';
import { askWebCamera, useWebCamera } from './webCamera';

export type PickSource = 'library' | 'camera';

/** Asks for the permission if necessary. */
export async function mayPickFrom(source: PickSource): Promise<boolean> {
  const request =
    source === 'camera' ? requestCameraPermissionsAsync : requestMediaLibraryPermissionsAsync;
  return (await request()).granted;
}

/**
 * Android's camera app opens either for photos or for videos. During a call, only photos are
 * possible.
 */
export const takesOneKind = (source: PickSource): boolean =>
  source === 'camera' && !useWebCamera.getState().hasHost && !callHolds('microphone');

/** Returns null if the person cancels. */
export async function pickPhotoOrVideo(
  source: PickSource,
  maxVideoSeconds?: number,
  kinds: ('images' | 'videos')[] = ['images', 'videos'],
): Promise<PickedFile | null> {
  const isCamera = source === 'camera';
  if (isCamera && callHolds('camera')) throw new Error(NOT_DURING_A_CALL);
  if (isCamera && useWebCamera.getState().hasHost) return askWebCamera(maxVideoSeconds);
  const launch = isCamera ? launchCameraAsync : launchImageLibraryAsync;
  const { assets } = await launch({
    mediaTypes: isCamera && callHolds('microphone') ? ['images'] : kinds,
    quality: 0.85,
    videoMaxDuration: maxVideoSeconds,
  });
  const [asset] = assets ?? [];
  if (!asset) return null;
  if (asset.type !== 'video') return photoOf(asset);
  const { uri, mimeType, fileSize: size, fileName, width, height, duration, file } = asset;
  return {
    uri,
    isVideo: true,
    mimeType,
    size,
    fileName: fileName ?? undefined,
    width,
    height,
    // Only browsers return a `File`, and they report the duration in seconds.
    durationMs: duration ? duration * (file ? 1000 : 1) : undefined,
  };
}

/** Returns a slightly compressed photo, or null if the person cancels. */
export async function pickPhoto(): Promise<PickedFile | null> {
  const { assets } = await launchImageLibraryAsync({ mediaTypes: ['images'], quality: 0.8 });
  const [asset] = assets ?? [];
  return asset ? photoOf(asset) : null;
}

/**
 * Android returns a smaller copy, which is a JPEG unless the photo is a PNG. But the type and size
 * that it reports are those of the original.
 */
function photoOf({ uri, mimeType, fileSize, fileName, width, height, file }: ImagePickerAsset) {
  const copyType = mimeType?.endsWith('png') ? mimeType : 'image/jpeg';
  return {
    uri,
    isVideo: false,
    mimeType: file ? mimeType : copyType,
    size: file ? fileSize : fileAt(uri).size,
    fileName: fileName ?? undefined,
    width,
    height,
  };
}

/** Lets the person crop a photo to a square. Returns null if they cancel. */
export async function pickSquarePhoto(): Promise<PickedFile | null> {
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: ['images'],
    allowsEditing: true,
    aspect: [1, 1],
    quality: 1,
  });
  const [asset] = assets ?? [];
  return asset
    ? { uri: asset.uri, isVideo: false, width: asset.width, height: asset.height }
    : null;
}

/** Picks a file of a type such as "audio/*". Returns null if the person cancels. */
export async function pickDocument(type: string): Promise<PickedFile | null> {
  const { assets } = await getDocumentAsync({ type, base64: false });
  return assets?.map(documentOf)[0] ?? null;
}

/** Picks any number of files of any type. Returns an empty list if the person cancels. */
export async function pickDocuments(): Promise<PickedFile[]> {
  const { assets } = await getDocumentAsync({ multiple: true, base64: false });
  return assets?.map(documentOf) ?? [];
}

const documentOf = ({ uri, mimeType, size, name }: DocumentPickerAsset): PickedFile => ({
  uri,
  isVideo: false,
  mimeType,
  size,
  fileName: name,
});
