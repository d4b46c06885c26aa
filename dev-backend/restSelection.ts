import { Refusal } from './http.ts';

/** Which rows of a table a request selects, and which of their fields it returns. */
export interface Selection {
  /** If missing, reads return all fields, and changes return no rows. */
  fields?: Field[];
  /** Pairs of a column and its test, such as "eq.5". */
  filters: [string, string][];
  order?: string;
  limit?: string;
  offset?: string;
}

interface Field {
  name: string;
  alias: string;
  /** What to select from another table, if the field contains rows of that table. */
  embedded?: Embedded;
}

export interface Embedded extends Selection {
  foreignKey?: string;
}

export function readSelection(query: URLSearchParams): Selection {
  const select = query.get('select');
  const selection: Selection = { fields: select ? readFields(select) : undefined, filters: [] };

  for (const [key, value] of query) {
    // "members.order" applies to the embedded rows with the alias "members".
    const path = key.split('.');
    const name = path.pop() ?? '';
    const owner = path.reduce<Selection>((outer, alias) => {
      const inner = outer.fields?.find((field) => field.alias === alias)?.embedded;
      if (!inner) throw malformed(`"${alias}" is not among the embedded tables.`);
      return inner;
    }, selection);

    if (name === 'order' || name === 'limit' || name === 'offset') owner[name] = value;
    else if (!['select', 'columns', 'on_conflict'].includes(name))
      owner.filters.push([name, value]);
  }
  return selection;
}

/** Reads a list of fields such as "id,actor:profiles!events_actor_id_fkey(display_name)". */
function readFields(text: string): Field[] {
  const field = /(?:(\w+):)?(\*|\w+)(?:!(\w+))?(\(?)/y;

  function readList(closing: string | undefined): Field[] {
    const fields: Field[] = [];
    for (;;) {
      const [, alias, name, foreignKey, opening] = field.exec(text) ?? [];
      if (!name) throw malformed(`These fields cannot be read: ${text}`);
      const embedded = opening ? { fields: readList(')'), filters: [], foreignKey } : undefined;
      fields.push({ name, alias: alias ?? name, embedded });

      const mark = text[field.lastIndex++];
      if (mark === closing) return fields;
      if (mark !== ',') throw malformed(`These fields cannot be read: ${text}`);
    }
  }
  return readList(undefined);
}

export const malformed = (message: string) => new Refusal(400, 'PGRST100', message);
