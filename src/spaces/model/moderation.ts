import type { Row } from '@schema';

export interface SpaceBan {
  spaceId: string;
  userId: string;
  reason?: string | null;
  bannedBy: string;
  createdAt: string;
}

export type AuditAction = Row<'space_audit_log'>['action'];

export interface AuditEntry {
  id: string;
  spaceId: string;
  actorId: string;
  action: AuditAction;
  /** Continues a sentence that begins with the actor's name, such as "kicked Ravi". */
  summary: string;
  targetId?: string | null;
  reason?: string | null;
  createdAt: string;
}
