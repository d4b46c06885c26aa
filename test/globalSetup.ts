export { offerServices as setup } from './services.ts';
