/** React Native has no types for this module. */
declare module 'react-native/Libraries/Text/requireNativeTextEffect' {
  import type { ComponentType, ReactNode } from 'react';
  export default function requireNativeTextEffect<Props>(
    name: string,
  ): ComponentType<Props & { children: ReactNode }>;
}
