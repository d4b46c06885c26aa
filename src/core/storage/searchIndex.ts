import type { Connection } from '@/platform/storage/database';

/**
 * Creates the full-text index of the messages. Triggers update it with every change of a message.
 * The index stores only words, and finds messages by their rowid. Never run VACUUM, because it
 * would change the rowids. Returns false if SQLite has no full-text search.
 */
export async function createSearchIndex(connection: Connection): Promise<boolean> {
  const [existing] = await connection.all(
    "SELECT name FROM sqlite_master WHERE name = 'messages_fts'",
  );
  if (existing) return true;
  const build = await connection.first<{ fts: number }>(
    "SELECT sqlite_compileoption_used('ENABLE_FTS5') AS fts",
  );
  if (!build?.fts) return false;

  const spelling = replaceSpellings();
  const [text, newText, oldText] = ['content', 'new.content', 'old.content'].map(spelling);
  // Marks ("M*") belong to words. Otherwise, every vowel sign of the Indic scripts would end a
  // word.
  await connection.execute(`
    CREATE VIRTUAL TABLE messages_fts USING fts5 (
      content,
      content = '',
      tokenize = "unicode61 remove_diacritics 2 categories 'L* M* N*'"
    );
    -- The words of deleted messages leave the file at once.
    INSERT INTO messages_fts (messages_fts, rank) VALUES ('secure-delete', 1);
    INSERT INTO messages_fts (rowid, content) SELECT rowid, ${text} FROM messages;

    CREATE TRIGGER messages_fts_insert AFTER INSERT ON messages BEGIN
      INSERT INTO messages_fts (rowid, content) VALUES (new.rowid, ${newText});
    END;
    CREATE TRIGGER messages_fts_delete AFTER DELETE ON messages BEGIN
      INSERT INTO messages_fts (messages_fts, rowid, content)
        VALUES ('delete', old.rowid, ${oldText});
    END;
    CREATE TRIGGER messages_fts_update AFTER UPDATE OF content ON messages
    WHEN new.content IS NOT old.content BEGIN
      INSERT INTO messages_fts (messages_fts, rowid, content)
        VALUES ('delete', old.rowid, ${oldText});
      INSERT INTO messages_fts (rowid, content) VALUES (new.rowid, ${newText});
    END;
  `);
  return true;
}

export async function dropSearchIndex(connection: Connection): Promise<void> {
  await connection.execute(`
    DROP TRIGGER IF EXISTS messages_fts_insert;
    DROP TRIGGER IF EXISTS messages_fts_delete;
    DROP TRIGGER IF EXISTS messages_fts_update;
    DROP TABLE IF EXISTS messages_fts;
  `);
}

/**
 * Unicode has two spellings for some Indic letters, and keyboards use both. Searches use its
 * normalization form C. The returned function builds the SQL that converts a column to that form.
 */
export function replaceSpellings(): (column: string) => string {
  const spellings = letters(0x0900, 0x0d7f).flatMap((letter) => {
    const wanted = letter.normalize('NFC');
    const others = [letter, letter.normalize('NFD')].filter((other) => other !== wanted);
    return others.map((other) => ({ other, wanted }));
  });
  // Replace the longest spellings first. One vowel sign of Kannada has three parts, and the first
  // two are another sign.
  spellings.sort((one, next) => next.other.length - one.other.length);
  return (column) =>
    spellings.reduce(
      (sql, { other, wanted }) => `replace(${sql}, '${other}', '${wanted}')`,
      column,
    );
}

const letters = (first: number, last: number): string[] =>
  Array.from({ length: last - first + 1 }, (_, i) => String.fromCodePoint(first + i));
