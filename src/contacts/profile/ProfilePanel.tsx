/*
 * Frames one section of the profile: a titled panel that rises into place according to its index.
 */
import type { ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Eyebrow } from '@/ui/Eyebrow';
import { Rise } from '@/ui/motion/Rise';
import { Panel } from '@/ui/Panel';

interface ProfilePanelProps {
  title: string;
  /** Position among the panels, which appear one after another. */
  index: number;
  children: ReactNode;
}

export function ProfilePanel({ title, index, children }: ProfilePanelProps) {
  return (
    <Rise index={index}>
      <Panel style={styles.panel}>
        <Eyebrow role="heading" style={styles.title}>
          {title}
        </Eyebrow>
        {children}
      </Panel>
    </Rise>
  );
}

/**
 * The panel has no horizontal padding, so that the rows inside can reach its edges. The title
 * therefore brings its own.
 */
const styles = StyleSheet.create({
  panel: { paddingHorizontal: 0, paddingBottom: 8 },
  title: { paddingHorizontal: 20, paddingTop: 16, paddingBottom: 6 },
});
