import { useState } from 'react';

/**
 * The state of a form for a stored record. Keeps and sends only edited fields. The others show what
 * other people change, and saving doesn't undo their changes.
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
    // Keep what was typed while saving.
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

/**
 * Returns the edits that differ from the stored fields. A missing field equals an empty or
 * switched-off one.
 */
function differing<Fields>(edits: Partial<Fields>, from: Partial<Fields>): Partial<Fields> {
  const rest = { ...edits };
  for (const key in edits) if ((edits[key] || null) === (from[key] || null)) delete rest[key];
  return rest;
}
