/*
 * Answers each message with 5001 characters, one above the limit.
 */
import { startBot } from './startBot.ts';

await startBot((_message, answer) => answer('a'.repeat(5001)));
