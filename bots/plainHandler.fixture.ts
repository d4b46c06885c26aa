import { startBot } from './startBot.ts';

/** This handler returns no promise. */
await startBot(({ content }, answer) => void answer(`${content}, please`));
