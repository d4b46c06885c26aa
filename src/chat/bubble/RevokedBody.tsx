import type { ReactNode } from 'react';
import { useT } from '@/i18n/translate';
import { revokedLabel } from '../messageLabels';
import { IconLine } from './IconLine';

/** Shown instead of a message that was deleted for everyone. */
export function RevokedBody({ isOwn, children }: { isOwn: boolean; children?: ReactNode }) {
  return (
    <IconLine {...revokedLabel(useT(), isOwn)} isOwn={isOwn} isQuiet>
      {children}
    </IconLine>
  );
}
