import type { ReactNode } from 'react';

interface WebAddressProps {
  children: string;
}

/** A web address within a text. It always reads from left to right, whatever text is around it. */
export const WebAddress = ({ children }: WebAddressProps): ReactNode => `\u2066${children}\u2069`;
