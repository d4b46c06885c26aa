export { BotsScreen as default } from '@/extensions/bots/BotsScreen';
