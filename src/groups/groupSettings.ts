export interface GroupSettings {
  description: string | null;
  /** A small JPEG as a data URI. */
  avatarData: string | null;
  onlyAdminsSend: boolean;
  /** Whether only admins may change the name, description and photo. */
  onlyAdminsEditInfo: boolean;
  joinApprovalRequired: boolean;
  /** When the group was deleted. Since then, members can only read. */
  deletedAt: string | null;
}

export const DEFAULT_GROUP_SETTINGS: Readonly<GroupSettings> = {
  description: null,
  avatarData: null,
  onlyAdminsSend: false,
  onlyAdminsEditInfo: true,
  joinApprovalRequired: false,
  deletedAt: null,
};
