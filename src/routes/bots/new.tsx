export { NewBotScreen as default } from '@/extensions/bots/NewBotScreen';
