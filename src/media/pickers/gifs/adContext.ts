/*
 * Collects the details of screen, system and language that go with a request for advertisements.
 */
import { Dimensions, PixelRatio } from 'react-native';
import { systemVersion } from '@/platform/system/device';

/** What the provider needs to know to choose an advertisement for this screen. */
export interface GifAdContext {
  os: 'android';
  osVersion?: string;
  screenW: number;
  screenH: number;
  pixelRatio: number;
  slotMaxW: number;
  language: string;
}

/**
 * Values are brought into a narrow form: "hi-IN" becomes "hi", a language without two leading
 * letters becomes "en", and a slot of 30 counts as 50.
 */
export function adContext(slotWidth: number, language: string): GifAdContext {
  const { width, height } = Dimensions.get('screen');
  return {
    os: 'android',
    osVersion: /^[\d._]{1,12}$/.test(systemVersion) ? systemVersion : undefined,
    screenW: Math.round(width),
    screenH: Math.round(height),
    pixelRatio: PixelRatio.get(),
    slotMaxW: Math.max(50, Math.floor(slotWidth)),
    language: /^[a-z]{2}/i.exec(language)?.[0].toLowerCase() ?? 'en',
  };
}
