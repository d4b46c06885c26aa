import { useTheme } from '@/theme/ThemeProvider';
import { Spinner } from '@/ui/Spinner';
import { Toggle } from '../Toggle';
import { Row, type RowProps } from './Row';

interface ToggleRowProps extends Pick<RowProps, 'icon' | 'label' | 'sublabel' | 'disabled'> {
  value: boolean;
  onChange: (value: boolean) => void;
  /** A change is being saved. */
  busy?: boolean;
}

/** A row with a switch. Only the switch itself reacts to a press. */
export function ToggleRow({ value, onChange, busy, ...row }: ToggleRowProps) {
  const { c } = useTheme();
  return (
    <Row
      {...row}
      right={
        busy ? (
          <Spinner aria-label={row.label} color={c.accent} style={{ width: 52, height: 32 }} />
        ) : (
          <Toggle
            label={row.label}
            value={value}
            onValueChange={onChange}
            disabled={row.disabled}
          />
        )
      }
    />
  );
}
