export { InviteLink as default } from '@/shell/InviteLink';
