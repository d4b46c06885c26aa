/** Names may come from other people: none of them leads out of its folder. */
export function checkedName(name: string): string {
  if (/^\.{0,2}$|[/\\\0]/.test(name)) throw new Error(`Not a name for a file: "${name}"`);
  return name;
}
