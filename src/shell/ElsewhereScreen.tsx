import { useTabStore } from '@/core/tabStore';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { EmptyState } from '@/ui/EmptyState';
import { Screen } from '@/ui/Screen';

/** Shown in a browser tab while another tab runs the app. */
export function ElsewhereScreen() {
  const t = useT();
  const goOnHere = useTabStore((state) => state.goOnHere);
  return (
    <Screen>
      <EmptyState
        icon="lock"
        title={t('brand.elsewhere')}
        body={t('brand.elsewhereBody')}
        action={<Button label={t('brand.useHere')} size="md" onPress={goOnHere} />}
      />
    </Screen>
  );
}
