import { useState } from 'react';
import { useT } from '@/i18n/translate';
import type { Problems } from './authRules';

export interface FieldProps {
  value: string;
  onChangeText: (text: string) => void;
  error?: string;
}

/** The texts in a form's fields, and the problems with them. */
export function useEntries<Field extends string>(empty: Record<Field, string>) {
  const t = useT();
  const [entries, setEntries] = useState(empty);
  const [problems, setProblems] = useState<Problems<Field>>({});

  /** Returns the props of a text field. Its problem disappears as soon as the text changes. */
  function field(name: Field): FieldProps {
    const problem = problems[name];
    return {
      value: entries[name],
      onChangeText: (text: string) => {
        setEntries((before) => ({ ...before, [name]: text }));
        setProblems((before) => ({ ...before, [name]: undefined }));
      },
      error: problem && t(problem.text, { count: problem.count }),
    };
  }

  return { entries, field, setProblems };
}
