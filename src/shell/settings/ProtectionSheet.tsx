/*
 * Lists statements about protection in a sheet, first what is covered and then the limits. Both
 * lists are joined into one, and the position in it decides whether a statement gets a check mark
 * or an info mark. The texts come from the translations, so the code holds just the names that
 * their keys are built from.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/icons/Icon';
import { Rise } from '@/ui/motion/Rise';
import { ScrollArea } from '@/ui/ScrollArea';
import { Sheet } from '@/ui/Sheet';
import { useLayout } from '@/ui/useLayout';

/**
 * Each name forms two translation keys: 'pin' gives `settings.audit.pinTitle` and
 * `settings.audit.pinBody`. A new name needs both texts.
 */
const GUARANTEES = ['e2e', 'media', 'keys', 'acl', 'pin'] as const;
const LIMITS = ['fs', 'meta'] as const;

/** Explains what Halu protects and what it doesn't. */
export function ProtectionSheet({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // Leaves room for the title and the button. A layout height of 700 gives 350, and one of 1000
  // gives 420 instead of 500.
  const maxHeight = Math.min(420, useLayout().height / 2);

  return (
    <Sheet visible={visible} title={t('settings.audit.title')} onClose={onClose}>
      <ScrollArea
        style={{ maxHeight }}
        contentContainerStyle={styles.list}
        showsVerticalScrollIndicator
        tabIndex={0}
      >
        {[...GUARANTEES, ...LIMITS].map((name, index) => {
          // The limits follow the guarantees. With five guarantees, indexes 0 to 4 get the check
          // mark, and 5 and 6 the info mark.
          const isLimit = index >= GUARANTEES.length;
          return (
            <Rise key={name} index={index} style={styles.statement}>
              <View style={[styles.badge, isLimit && styles.limit]}>
                <Icon
                  name={isLimit ? 'info' : 'check'}
                  size={15}
                  strokeWidth={2.2}
                  color={isLimit ? c.accentText : c.bg}
                />
              </View>
              <View style={styles.texts}>
                <Text style={styles.title}>{t(`settings.audit.${name}Title`)}</Text>
                <Text style={styles.body}>{t(`settings.audit.${name}Body`)}</Text>
              </View>
            </Rise>
          );
        })}
      </ScrollArea>
      <Button label={t('common.gotIt')} variant="ghost" onPress={onClose} />
    </Sheet>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  list: { gap: 16 },
  statement: { flexDirection: 'row', gap: 12 },
  badge: {
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 13,
    backgroundColor: c.success,
  },
  limit: { backgroundColor: c.accentTint2 },
  texts: { flex: 1, gap: 2 },
  title: { ...type.body, fontFamily: f.semibold },
  body: type.caption,
}));
