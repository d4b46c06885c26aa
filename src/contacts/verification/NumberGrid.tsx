/*
 * Lays out the groups of a safety number in rows of equal columns and lets them appear one after
 * another. Screen readers get the number as one label.
 */
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView, startingAfter } from '@/ui/motion/Motion';

/** The twelve groups of a safety number. */
export function NumberGrid({ number, perRow }: { number: string; perRow: number }) {
  const styles = useStyles();
  // The place serves as the key, because two groups can have the same digits.
  const groups = number.split(' ').map((digits, place) => ({ digits, place }));
  // The width is rounded down to a tenth of a percent: three per row give 33.3%, together 99.9%.
  // Rounded up, they would exceed 100% and the third would wrap. Each group starts 35 later than
  // the one before, so the twelfth starts at 120 + 35 × 11 = 505.
  return (
    <View accessible role="group" aria-label={number} style={styles.grid}>
      {groups.map(({ digits, place }) => (
        <MotionView
          key={place}
          style={[
            styles.place,
            { width: `${Math.floor(1000 / perRow) / 10}%` },
            riseIn,
            lasting(400),
            startingAfter(120 + 35 * place),
          ]}
        >
          <View style={styles.block}>
            <Text selectable style={styles.digits}>
              {digits}
            </Text>
          </View>
        </MotionView>
      ))}
    </View>
  );
}

const useStyles = makeStyles((c, _type, f) => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -4 },
  place: { padding: 4 },
  block: {
    alignItems: 'center',
    paddingVertical: 12,
    borderRadius: 14,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  digits: { fontFamily: f.monoMedium, fontSize: 18, letterSpacing: 1.5, color: c.text },
}));
