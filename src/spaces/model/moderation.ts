export interface SpaceBan {
  spaceId: string;
  userId: string;
  reason?: string | null;
  bannedBy: string;
  createdAt: string;
}

export type AuditAction =
  | 'SPACE_UPDATE'
  | 'CHANNEL_CREATE'
  | 'CHANNEL_UPDATE'
  | 'CHANNEL_DELETE'
  | 'OVERWRITE_UPDATE'
  | 'ROLE_CREATE'
  | 'ROLE_UPDATE'
  | 'ROLE_DELETE'
  | 'MEMBER_ROLE_UPDATE'
  | 'MEMBER_KICK'
  | 'MEMBER_BAN_ADD'
  | 'MEMBER_BAN_REMOVE'
  | 'MEMBER_TIMEOUT'
  | 'MEMBER_VOICE_MUTE'
  | 'MEMBER_MOVE'
  | 'MEMBER_DISCONNECT'
  | 'MESSAGE_DELETE'
  | 'MESSAGE_PIN'
  | 'THREAD_CREATE'
  | 'INVITE_CREATE'
  | 'INVITE_DELETE'
  | 'STAGE_START'
  | 'STAGE_END'
  | 'GUARDIAN_RULE_UPDATE'
  | 'GUARDIAN_BLOCK';

export interface AuditEntry {
  id: string;
  spaceId: string;
  actorId: string;
  action: AuditAction;
  /** Reads on from the actor's name: "kicked Ravi". */
  summary: string;
  targetId?: string | null;
  reason?: string | null;
  createdAt: string;
}
