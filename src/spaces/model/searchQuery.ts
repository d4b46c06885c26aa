/** "from:asha lunch" asks for "lunch" by authors with "asha" in their name. Both in lower case, or empty. */
export function parseSearchQuery(query: string): { from: string; text: string } {
  const lowered = query.toLowerCase();
  const [filter = '', from = ''] = /from:(\S+)/.exec(lowered) ?? [];
  return { from, text: lowered.replace(filter, '').trim() };
}
