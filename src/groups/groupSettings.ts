export interface GroupSettings {
  description: string | null;
  /** A small JPEG as a data URI. */
  avatarData: string | null;
  onlyAdminsSend: boolean;
  /** Name, description and photo. */
  onlyAdminsEditInfo: boolean;
  joinApprovalRequired: boolean;
  /** From then on members only read. */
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
