/*
 * Maps a story's font choice to a text style, and gives longer text stories smaller type.
 */
import type { TextStyle } from 'react-native';
import { useTheme } from '@/theme/ThemeProvider';
import type { StoryFont } from './storyPayload';

export function useStoryFont(font: StoryFont): TextStyle {
  const { f } = useTheme();
  const isLatin = f.script === 'latin';
  if (font === 'serif') return { fontFamily: 'serif', fontWeight: '500' };
  if (font === 'mono') return { fontFamily: f.mono };
  if (font === 'bold') return { fontFamily: isLatin ? f.displayHeavy : f.bold };
  // Handles the remaining font choice, again with the display face for Latin script only.
  return { fontFamily: isLatin ? f.display : f.semibold };
}

/** The style of a text story, which is the same in the editor and in the viewer. */
export function useStoryTextStyle(text: string, font: StoryFont): TextStyle {
  const fontSize = textStoryFontSize(text);
  const look = { color: '#FFFFFF', textAlign: 'center' } as const;
  // The line height grows with the size: 36 gives 45, and 18 gives 22.5.
  return { ...useStoryFont(font), ...look, fontSize, lineHeight: fontSize * 1.25 };
}

/**
 * Each bound is exclusive: 39 characters give 36, but 40 give 29.
 */
function textStoryFontSize({ length }: string): number {
  if (length < 40) return 36;
  if (length < 120) return 29;
  return length < 300 ? 22 : 18;
}
