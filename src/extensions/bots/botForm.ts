/*
 * Turns the raw text of the create and edit forms into the values that `botRepository` sends. An
 * empty description or address becomes undefined for a new bot, which leaves it out, but null for
 * an edit, which clears the stored value.
 */
import { cleanName } from '@/core/cleanName';
import { t } from '@/i18n/translate';
import type { BotChanges, NewBot } from './botRepository';
import { isValidMiniAppUrl, parseCommandLines, validateBotUsername } from './botRules';

/** Reads what was typed into a bot's forms, and throws an error for the first mistake. */

export interface BotTexts {
  description: string;
  commands: string;
  miniAppUrl: string;
}

export const EXAMPLE_COMMANDS = 'start - Say hello\nhelp - What I can do';

export function readNewBot(
  form: BotTexts & Pick<NewBot, 'name' | 'username' | 'isPublic'>,
): NewBot {
  const name = cleanName(form.name);
  if (!name) throw new Error(t('bots.nameRequired'));
  // Lowercased before the check, because the rule accepts only small letters: ` Weather_Bot `
  // passes as `weather_bot`.
  const username = form.username.trim().toLowerCase();
  const mistake = validateBotUsername(username);
  if (mistake) throw new Error(mistake);
  return {
    name,
    username,
    description: form.description.trim() || undefined,
    commands: readCommands(form.commands),
    miniAppUrl: readAddress(form.miniAppUrl, 'bots.badMiniApp') ?? undefined,
    isPublic: form.isPublic,
  };
}

/**
 * Sets each of these fields, even those the person didn't touch. `isPublic` is absent, so an edit
 * leaves it as it is.
 */
export const readBotChanges = (form: BotTexts & { webhookUrl: string }): BotChanges => ({
  description: form.description.trim() || null,
  commands: readCommands(form.commands),
  miniAppUrl: readAddress(form.miniAppUrl, 'bots.badMiniApp'),
  webhookUrl: readAddress(form.webhookUrl, 'bots.badWebhook'),
});

/**
 * The parser also returns the commands before a mistake, so the error is checked first and a
 * partial list is never sent.
 */
function readCommands(text: string) {
  const { commands, error } = parseCommandLines(text);
  if (error) throw new Error(error);
  return commands;
}

/**
 * Blank text means no address and skips the check.
 */
function readAddress(text: string, mistake: 'bots.badMiniApp' | 'bots.badWebhook') {
  const address = text.trim();
  if (address && !isValidMiniAppUrl(address)) throw new Error(t(mistake));
  return address || null;
}
