import type { Database as Generated } from './schema.generated.ts';

type Public = Generated['public'];
type Functions = Public['Functions'];

/** The backend as the app and the functions see it: what is generated, with its corrections. */
export interface Database {
  public: Omit<Public, 'Functions'> & {
    Functions: {
      [Name in keyof Functions]: {
        // SQL lets every parameter be null.
        Args: OrNull<Functions[Name]['Args']>;
        Returns: Name extends keyof Answers ? Answers[Name] : Functions[Name]['Returns'];
      };
    };
  };
}

export type Procedure = keyof Functions;
export type Arguments<Name extends Procedure> = Database['public']['Functions'][Name]['Args'];
export type Row<Table extends keyof Public['Tables']> = Public['Tables'][Table]['Row'];
export type Answer<Name extends keyof Functions> = Database['public']['Functions'][Name]['Returns'];

type OrNull<Fields> = { [Name in keyof Fields]: Fields[Name] | null };

/** The rows that a procedure answers with, where these columns can be null. */
type RowsOf<
  Name extends keyof Functions,
  Nullable extends string,
> = Functions[Name]['Returns'] extends (infer One)[]
  ? { [Column in keyof One]: Column extends Nullable ? One[Column] | null : One[Column] }[]
  : never;

/** What the catalogue cannot tell of an answer: the shape of JSON, and what can be null. By name. */
interface Answers {
  call_over_tokens: string[];
  claim_call_pushes: { token: string; call_type: string; caller_name: string | null }[];
  get_conversation_devices: { device_id: string; user_id: string; identity_public_key: string }[];
  get_device_keys: RowsOf<'get_device_keys', 'revoked_at'>;
  join_group_via_invite: {
    status: InviteStatus;
    conversation_id: string | null;
    request_id: string | null;
  }[];
  message_pushes: {
    token: string;
    conversation_id: string;
    sender_name: string | null;
    has_own_channel: boolean;
  }[];
  preview_group_invite: (Omit<RowsOf<'preview_group_invite', string>[number], 'status'> & {
    status: InviteStatus | 'valid';
  })[];
}

type InviteStatus =
  | 'joined'
  | 'already_member'
  | 'requested'
  | 'already_requested'
  | 'revoked'
  | 'expired'
  | 'full'
  | 'group_full'
  | 'rate_limited'
  | 'invalid';
