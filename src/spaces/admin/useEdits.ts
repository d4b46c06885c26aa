import { useState } from 'react';

/**
 * A form over a stored record. Only what was touched is kept and sent: the other fields follow what
 * others change, and saving undoes nothing of theirs.
 */
export function useEdits<Fields extends object>(
  stored: Fields,
  write: (changes: Partial<Fields>) => Promise<true | undefined>,
) {
  const [edits, setEdits] = useState<Partial<Fields>>({});
  const [isSaving, setSaving] = useState(false);
  const shown = { ...stored, ...edits };
  const changes = differing(edits, stored);

  async function save() {
    setSaving(true);
    // What was typed meanwhile stays.
    if (await write(changes)) setEdits((now) => differing(now, shown));
    setSaving(false);
  }

  return {
    shown,
    isChanged: Object.keys(changes).length > 0,
    isSaving,
    edit: (patch: Partial<Fields>) => setEdits((before) => ({ ...before, ...patch })),
    discard: () => setEdits({}),
    save,
  };
}

/** A field that is left out counts as empty, or as off. */
function differing<Fields>(edits: Partial<Fields>, from: Partial<Fields>): Partial<Fields> {
  const rest = { ...edits };
  for (const key in edits) if ((edits[key] || null) === (from[key] || null)) delete rest[key];
  return rest;
}
