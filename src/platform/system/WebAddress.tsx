import type { ReactNode } from 'react';

interface WebAddressProps {
  children: string;
}

/** Within a text, an address that always reads from left to right, whatever is written around it. */
export const WebAddress = ({ children }: WebAddressProps): ReactNode => `\u2066${children}\u2069`;
