import { tx } from '@/i18n/phrases';
import { isText, matches } from '@/messages/format/untrusted';

export type BotCommand = { command: string; description: string };

export const BOT_USERNAME_RE = /^[a-z\d_]{3,30}$/;

const MAX_COMMANDS = 50;
const MAX_DESCRIPTION = 128;
const MAX_SUGGESTIONS = 8;
const COMMAND = /^[a-z\d_]{1,32}$/;
const COMMAND_LINE = /^\/?(\w{1,32})\s*(?:[-–—:]\s*(.*))?$/;
const ADDRESS = /^https:\/\/([a-z\d-]+\.)+[a-z]{2,63}(:\d{2,5})?(\/\S*)?$/;

/** Returns what is wrong with the username, or null. */
export function validateBotUsername(username: string): string | null {
  if (!BOT_USERNAME_RE.test(username)) return tx('Use 3–30 characters: a–z, 0–9 and _.');
  return username.endsWith('bot')
    ? null
    : tx('Bot usernames must end in “bot” (e.g. weather_bot).');
}

/** Reads a bot's stored commands, and skips invalid and repeated ones. */
export function parseBotCommands(value: unknown): BotCommand[] {
  const commands: BotCommand[] = [];
  for (const entry of Array.isArray(value) ? value.slice(0, MAX_COMMANDS) : []) {
    const { command, description } = Object(entry);
    if (matches(command, COMMAND) && !isAmong(commands, command))
      commands.push({
        command,
        description: cut(typeof description === 'string' ? description : ''),
      });
  }
  return commands;
}

/** Parses lines such as "start - Say hello", one per command. Stops at the first mistake. */
export function parseCommandLines(text: string): { commands: BotCommand[]; error: string | null } {
  const commands: BotCommand[] = [];
  const ending = (error: string | null) => ({ commands, error });
  for (const line of text.split(/[\r\n]/).flatMap((typed) => typed.trim() || [])) {
    const [, word, description = ''] = COMMAND_LINE.exec(line) ?? [];
    if (!word)
      return ending(
        tx("Can't read “{{line}}”. Use: command - description", { line: line.slice(0, 40) }),
      );
    const command = word.toLowerCase();
    if (isAmong(commands, command)) return ending(tx('/{{command}} is listed twice', { command }));
    commands.push({ command, description: cut(description) });
  }
  return ending(commands.length > MAX_COMMANDS ? tx('At most 50 commands') : null);
}

export const toCommandLines = (commands: BotCommand[]): string =>
  commands.map(({ command, description }) => `${command} - ${description}`).join('\n');

/** Returns the commands to suggest while the text is only "/" and the start of a word. */
export function matchCommands(text: string, commands: BotCommand[]): BotCommand[] {
  const begun = /^\/(\w*)$/.exec(text)?.[1]?.toLowerCase();
  if (begun === undefined) return [];
  return commands.filter(({ command }) => command.startsWith(begun)).slice(0, MAX_SUGGESTIONS);
}

/** Also used for the addresses of webhooks. */
export const isValidMiniAppUrl = (value: unknown): value is string =>
  isText(value, 512) && ADDRESS.test(value);

const isAmong = (commands: BotCommand[], wanted: string) =>
  commands.some(({ command }) => command === wanted);

/** Cuts between whole characters, because the backend refuses half of a surrogate pair. */
const cut = (description: string) => [...description].slice(0, MAX_DESCRIPTION).join('');
