/** The colours of a theme, named by their use. Screens take every colour from here. */
export interface ThemePalette {
  name: 'dark' | 'light';
  /** Styles are cached by this id, so palettes that differ in any colour need different ids. */
  id: string;
  gradient?: readonly string[];
  /** Font of headings in Latin script. */
  displayFont?: string;

  bg: string;
  /** Headers, cards, side panes. */
  panel: string;
  /** Secondary buttons, loading placeholders. */
  raised: string;
  /** Inputs, tracks, segmented controls. */
  field: string;

  text: string;
  muted: string;
  /** Hints, captions, small labels. */
  faint: string;
  placeholder: string;

  /** Fill of primary buttons and selections. */
  accent: string;
  /** The accent under the pointer or while pressed. */
  accentHover: string;
  onAccent: string;
  /** Accent-coloured text and links on `bg`. */
  accentText: string;
  accentTint: string;
  accentTint2: string;
  accentLine: string;

  /** The person's own chat bubbles. */
  mine: string;
  onMine: string;
  mineMeta: string;
  /** Received chat bubbles. */
  theirs: string;

  success: string;
  successTint: string;
  successLine: string;
  successInk: string;
  /** Text and icons; buttons are filled with `dangerFill`. */
  danger: string;
  dangerFill: string;
  onDanger: string;
  dangerTint: string;
  /** Text of notices and banners. */
  notice: string;

  /** Chat wallpaper and its dots. */
  wall: string;
  wallDot: string;
  grain: string;
  grainOpacity: number;
  hatch: string;

  /** Hairlines, then stronger borders. */
  line: string;
  line2: string;
  line3: string;
  /** Faint neutral fills: first for hovered rows, then for chips. */
  tint: string;
  tint2: string;
  /** Backdrop behind sheets and dialogs. */
  overlay: string;

  /** Call screens and other stages that are dark in every theme. */
  stage: string;
  onStage: string;
  onStageMuted: string;
  /** Full-screen media viewer. */
  black: string;
  avatarText: string;
}

/** The theme "Ink & Brass". */
export const dark: ThemePalette = {
  name: 'dark',
  id: 'dark',
  bg: '#0C0E0D',
  panel: '#121513',
  raised: '#191D1A',
  field: '#232824',
  text: '#EDE7D9',
  muted: '#A9A595',
  faint: '#8C897C',
  placeholder: '#7D7A6E',
  accent: '#D6A657',
  accentHover: '#E7BD72',
  onAccent: '#1A1406',
  accentText: '#D6A657',
  accentTint: 'rgba(214,166,87,0.10)',
  accentTint2: 'rgba(214,166,87,0.18)',
  accentLine: 'rgba(214,166,87,0.35)',
  mine: '#1F4E40',
  onMine: '#EDE7D9',
  mineMeta: 'rgba(237,231,217,0.6)',
  theirs: '#191D1A',
  success: '#86C09F',
  successTint: 'rgba(134,192,159,0.10)',
  successLine: 'rgba(134,192,159,0.40)',
  successInk: '#B7D3C1',
  danger: '#E0694A',
  dangerFill: '#B5432A',
  onDanger: '#FBEFE6',
  dangerTint: 'rgba(224,105,74,0.10)',
  notice: '#D9C9A4',
  wall: '#0E100F',
  wallDot: 'rgba(237,231,217,0.06)',
  grain: '#EDE7D9',
  grainOpacity: 0.07,
  hatch: 'rgba(214,166,87,0.04)',
  line: 'rgba(237,231,217,0.08)',
  line2: 'rgba(237,231,217,0.14)',
  line3: 'rgba(237,231,217,0.25)',
  tint: 'rgba(237,231,217,0.04)',
  tint2: 'rgba(237,231,217,0.08)',
  overlay: 'rgba(6,7,7,0.72)',
  stage: '#14231E',
  onStage: '#EDE7D9',
  onStageMuted: '#D9D2C1',
  black: '#070808',
  avatarText: '#F4EEE1',
};

/** The theme "Paper". */
export const light: ThemePalette = {
  name: 'light',
  id: 'light',
  bg: '#F4EFE4',
  panel: '#FAF7F0',
  raised: '#FFFFFF',
  field: '#ECE6D8',
  text: '#1B1D1B',
  muted: '#5E5B51',
  faint: '#716D60',
  placeholder: '#8A8676',
  accent: '#D6A657',
  accentHover: '#E2B56B',
  onAccent: '#1A1406',
  accentText: '#8A5F1E',
  accentTint: 'rgba(214,166,87,0.16)',
  accentTint2: 'rgba(214,166,87,0.26)',
  accentLine: 'rgba(138,95,30,0.35)',
  mine: '#1F4E40',
  onMine: '#F4EEE1',
  mineMeta: 'rgba(244,238,225,0.7)',
  theirs: '#FFFFFF',
  success: '#2F7350',
  successTint: 'rgba(47,115,80,0.10)',
  successLine: 'rgba(47,115,80,0.35)',
  successInk: '#285E44',
  danger: '#B5432A',
  dangerFill: '#B5432A',
  onDanger: '#FFF6EF',
  dangerTint: 'rgba(181,67,42,0.10)',
  notice: '#6B4A17',
  wall: '#EFE9DC',
  wallDot: 'rgba(27,29,27,0.07)',
  grain: '#1B1D1B',
  grainOpacity: 0.05,
  hatch: 'rgba(138,95,30,0.05)',
  line: 'rgba(27,29,27,0.09)',
  line2: 'rgba(27,29,27,0.15)',
  line3: 'rgba(27,29,27,0.28)',
  tint: 'rgba(27,29,27,0.04)',
  tint2: 'rgba(27,29,27,0.07)',
  overlay: 'rgba(20,20,18,0.45)',
  stage: '#14231E',
  onStage: '#EDE7D9',
  onStageMuted: '#D9D2C1',
  black: '#070808',
  avatarText: '#F4EEE1',
};
