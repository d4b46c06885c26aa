export interface TransferProgress {
  phase: 'preparing' | 'uploading' | 'waiting' | 'downloading' | 'importing';
  /** The number of chunks. While the history is read or stored, a fraction from 0 to 1. */
  done: number;
  /** Null while unknown. */
  total: number | null;
}

export const WAITING: TransferProgress = { phase: 'waiting', done: 0, total: null };

/** Set it to stop a transfer. It is checked before each step. */
export interface CancelFlag {
  cancelled: boolean;
}

export interface TransferWatch {
  cancel?: CancelFlag;
  onProgress?(progress: TransferProgress): void;
}

export class TransferCancelledError extends Error {
  override name = 'TransferCancelledError';

  constructor() {
    super('Transfer cancelled');
  }
}

export function stopIfCancelled(cancel?: CancelFlag): void {
  if (cancel?.cancelled) throw new TransferCancelledError();
}

export const pause = (ms: number): Promise<void> =>
  new Promise((resolve) => setTimeout(resolve, ms));
