/** What the person has chosen; what the system does not tell is missing, empty or 0. */
export interface PickedFile {
  uri: string;
  isVideo: boolean;
  mimeType?: string;
  size?: number;
  fileName?: string;
  width?: number;
  height?: number;
  durationMs?: number;
}
