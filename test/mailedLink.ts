/**
 * Opens the link of a mail as a mail filter does, and then as a person does, who also clicks the
 * button on the page. Returns the address that this leads to.
 */
export async function openMailedLink(link = ''): Promise<string> {
  await fetch(link);
  const { origin, hash } = new URL(link);
  const answer = await fetch(`${origin}/auth/v1/verify?${hash.slice(1)}`, { redirect: 'manual' });
  return answer.headers.get('location') ?? '';
}
