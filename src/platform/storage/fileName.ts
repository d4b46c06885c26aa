/** Refuses names that lead out of their folder, because names may come from other people. */
export function checkedName(name: string): string {
  if (/^\.{0,2}$|[/\\\0]/.test(name)) throw new Error(`Not a name for a file: "${name}"`);
  return name;
}
