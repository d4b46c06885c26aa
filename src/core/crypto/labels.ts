/**
 * Texts that keep one use of a key apart from every other. Each is mixed into what devices
 * exchange, sign or store, so a changed label makes the old data unreadable: add a new one instead.
 * The number at the end is the version of the format that the label belongs to.
 */

/** Opens the associated data of static envelopes. */
export const ENVELOPE_V2_LABEL = 'Halu-v2';

/** Opens the associated data of ratchet envelopes. */
export const ENVELOPE_V3_LABEL = 'Halu-v3';

/** Signed together with a device's identity key. */
export const IDENTITY_BINDING_CONTEXT = 'Halu-IdentityBinding-1';

/** Signed together with the id and the public key of a signed prekey. */
export const SIGNED_PREKEY_CONTEXT = 'Halu-SignedPreKey-1';

/** HKDF info of the secret that opens a session. */
export const X3DH_INFO = 'Halu-X3DH-1';

/** HKDF info of the root chain. */
export const RATCHET_INFO = 'Halu-Ratchet-1';

/** HKDF info of the cipher key and nonce of one ratchet message. */
export const MESSAGE_KEYS_INFO = 'Halu-MessageKeys-1';

/** Opens the associated data of every row in the sealed session store. */
export const STORE_LABEL = 'Halu-Sealed-1';

/** In the id by which a mini app's page knows a person. */
export const MINI_APP_ID_LABEL = 'halu-miniapp-v1';

/** Hashed with the secret of a link's code, it gives the key with which the sign-in is claimed. */
export const LINK_CLAIM_LABEL = 'halu-link-claim-v1';

/** Opens the input of a transfer's key, and the associated data of its chunks. */
export const TRANSFER_LABEL = 'halu-transfer-v1';

/** Opens the associated data of a wrapped backup key. */
export const BACKUP_SLOT_LABEL = 'halu-backup-slot-v1|';

/** Hashed with a recovery key, it gives the key that wraps the backup key. */
export const BACKUP_RECOVERY_LABEL = 'halu-backup-recovery-v1|';

/** Opens what the check characters of a recovery key are taken from. */
export const RECOVERY_CHECK_LABEL = 'halu-recovery-sum-v1|';
