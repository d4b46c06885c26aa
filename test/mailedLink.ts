/**
 * Opens the link of a mail as a mail filter does, and then as the person does, who also presses the button
 * of the page. Returns the address to which this leads.
 */
export async function openMailedLink(link = ''): Promise<string> {
  await fetch(link);
  const { origin, hash } = new URL(link);
  const answer = await fetch(`${origin}/auth/v1/verify?${hash.slice(1)}`, { redirect: 'manual' });
  return answer.headers.get('location') ?? '';
}
