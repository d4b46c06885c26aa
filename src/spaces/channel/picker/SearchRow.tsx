/*
 * Draws the search field of a picker tab, with an optional back button before it and a clear
 * button over its right end. It holds no text of its own: the parent passes the query in and gets
 * each change back, and clearing is a change to the empty string.
 */
import { StyleSheet, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Field } from '../../kit/Field';
import { IconBtn } from '../../kit/IconBtn';

interface SearchRowProps {
  /**
   * Read out by screen readers, and also the placeholder when no prompt is given.
   */
  label: string;
  /** Placeholder of the empty field, if it differs from the label. */
  prompt?: string;
  query: string;
  onChange: (query: string) => void;
  /**
   * Leaving this out removes the back button.
   */
  onBack?: () => void;
}

export function SearchRow({ label, prompt = label, query, onChange, onBack }: SearchRowProps) {
  const t = useT();
  return (
    <View style={styles.row}>
      {onBack && <IconBtn name="arrow-back" label={t('common.back')} onPress={onBack} />}
      <Field
        aria-label={label}
        placeholder={prompt}
        autoCorrect={false}
        returnKeyType="search"
        value={query}
        onChangeText={onChange}
        style={styles.field}
      />
      {query !== '' && (
        <IconBtn
          name="close-circle"
          size={16}
          label={t('common.clearSearch')}
          onPress={() => onChange('')}
          style={styles.clear}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  field: { flex: 1 },
  clear: { position: 'absolute', right: 4 },
});
