/** An error whose message is shown to the person. */
export class BackupError extends Error {
  override name = 'BackupError';
  /** With "input", a retry fails too, until the person changes something. */
  readonly reason: 'input' | 'format' | 'corrupt' | 'wrong-secret' | 'account' | 'waits';

  constructor(message: string, reason: BackupError['reason']) {
    super(message);
    this.reason = reason;
  }
}

export const damaged = (): BackupError => new BackupError('The backup file is damaged.', 'corrupt');
