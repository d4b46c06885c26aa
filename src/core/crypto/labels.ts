/**
 * Labels that keep different uses of keys apart. Each is part of what devices exchange, sign or
 * store. A changed label would make existing data unreadable, so add a new one instead. The number
 * at the end is the version of the format that the label belongs to.
 */

/** Start of the associated data of static envelopes. */
export const ENVELOPE_V2_LABEL = 'Halu-v2';

/** Start of the associated data of ratchet envelopes. */
export const ENVELOPE_V3_LABEL = 'Halu-v3';

/** Signed together with a device's identity key. */
export const IDENTITY_BINDING_CONTEXT = 'Halu-IdentityBinding-1';

/** Signed together with the id and the public key of a signed prekey. */
export const SIGNED_PREKEY_CONTEXT = 'Halu-SignedPreKey-1';

/** HKDF info of the shared secret that starts a session. */
export const X3DH_INFO = 'Halu-X3DH-1';

/** HKDF info of the root chain. */
export const RATCHET_INFO = 'Halu-Ratchet-1';

/** HKDF info of the cipher key and nonce of one ratchet message. */
export const MESSAGE_KEYS_INFO = 'Halu-MessageKeys-1';

/** Start of the associated data of every row in the sealed session store. */
export const STORE_LABEL = 'Halu-Sealed-1';

/** Hashed into the user id that a mini app's page gets. */
export const MINI_APP_ID_LABEL = 'halu-miniapp-v1';

/** Hashed with the secret of a link's code to derive the key that claims the sign-in. */
export const LINK_CLAIM_LABEL = 'halu-link-claim-v1';

/** Start of the data that a transfer's key is derived from, and of its chunks' associated data. */
export const TRANSFER_LABEL = 'halu-transfer-v1';

/** Start of the associated data of a wrapped backup key. */
export const BACKUP_SLOT_LABEL = 'halu-backup-slot-v1|';

/** Hashed with a recovery key to derive the key that wraps the backup key. */
export const BACKUP_RECOVERY_LABEL = 'halu-backup-recovery-v1|';

/** Start of the data that a recovery key's check characters are computed from. */
export const RECOVERY_CHECK_LABEL = 'halu-recovery-sum-v1|';
