/**
 * A bot's token is "<id of its account>:<its password>". So the account service, which keeps only a
 * hash of it, is all that a program needs to sign in.
 */
export function newBotToken(botId: string): string {
  const bytes = crypto.getRandomValues(new Uint8Array(30));
  return `${botId}:${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`;
}

/** No mail can reach the address, so nobody can take the account over by one. */
export function credentialsOf(token: string): { email: string; password: string } {
  const [botId, password = ''] = token.trim().split(':');
  return { email: `${botId}@bots.halu.invalid`, password };
}
