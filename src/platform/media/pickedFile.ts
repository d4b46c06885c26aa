/**
 * A file that the person picked. Details that the system doesn't report are missing, empty or 0.
 */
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
