export { JoinScreen as default } from '@/groups/join/JoinScreen';
