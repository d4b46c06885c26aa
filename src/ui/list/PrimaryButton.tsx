/*
 * Gives the shared button a fixed size and list margins, which callers can't override.
 */
import type { ComponentProps } from 'react';
import { Button } from '../Button';

type PrimaryButtonProps = Omit<ComponentProps<typeof Button>, 'size' | 'style'>;

/** A button between rows. */
export function PrimaryButton(props: PrimaryButtonProps) {
  return <Button {...props} size="md" style={{ marginHorizontal: 16, marginVertical: 8 }} />;
}
