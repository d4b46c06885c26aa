/*
 * Passes startBot a handler that checks for mini app data first, then for a command, and leaves
 * any other message unanswered, because command is then false or undefined.
 */
import { startBot } from './startBot.ts';

await startBot(async (message, answer) => {
  if (message.ext?.t === 'bot_data') return answer(`Your mini app sent: ${message.ext.data}`);

  const command = message.messageType === 'text' && /^\/(\w+)/.exec(message.content ?? '')?.[1];
  if (command === 'start') return answer(`Hello, ${message.senderName}! Send /help to see more.`);
  if (command === 'help') return answer('I greet you at /start and repeat what my mini app sends.');
  if (command) return answer(`I don’t know /${command}. Try /help.`);
});
