import { startBot } from './startBot.ts';

/** It gives back no promise. */
await startBot(({ content }, answer) => void answer(`${content}, please`));
