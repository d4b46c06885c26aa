/**
 * A bot's token is "<id of its account>:<its password>", which is all that its program needs to
 * sign in. The sign-in service stores only a hash of the password.
 */
export function newBotToken(botId: string): string {
  const bytes = crypto.getRandomValues(new Uint8Array(30));
  return `${botId}:${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** No email can reach the address, so nobody can take over the account with one. */
export function credentialsOf(token: string): { email: string; password: string } {
  const [botId, password = ''] = token.trim().split(':');
  return { email: `${botId}@bots.halu.invalid`, password };
}
