export interface TransferProgress {
  phase: 'preparing' | 'uploading' | 'waiting' | 'downloading' | 'importing';
  /** Chunks; while the history is read or stored, a fraction of the total 1. */
  done: number;
  /** Null while it is not known. */
  total: number | null;
}

export const WAITING: TransferProgress = { phase: 'waiting', done: 0, total: null };

/** Set by whoever gives up; read before each step. */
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
