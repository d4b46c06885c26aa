import { useState } from 'react';
import { useT } from '@/i18n/translate';
import type { Problems } from './authRules';

export interface FieldProps {
  value: string;
  onChangeText: (text: string) => void;
  error?: string;
}

/** What the person has entered into a form, and what is wrong with it. */
export function useEntries<Field extends string>(empty: Record<Field, string>) {
  const t = useT();
  const [entries, setEntries] = useState(empty);
  const [problems, setProblems] = useState<Problems<Field>>({});

  /** Connects a text field. What was wrong with it is forgotten as soon as it changes. */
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
