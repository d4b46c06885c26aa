import { Toggle } from '../Toggle';
import { Row, type RowProps } from './Row';

interface ToggleRowProps extends Pick<RowProps, 'icon' | 'label' | 'sublabel' | 'disabled'> {
  value: boolean;
  onChange: (value: boolean) => void;
}

/** Only the switch takes a press. */
export function ToggleRow({ value, onChange, ...row }: ToggleRowProps) {
  return (
    <Row
      {...row}
      right={
        <Toggle label={row.label} value={value} onValueChange={onChange} disabled={row.disabled} />
      }
    />
  );
}
