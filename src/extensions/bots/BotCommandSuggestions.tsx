/*
 * Shows a panel of bot commands that fit the text in the message field, and hands the picked one
 * back as new text. The commands come from the bot's info and are filtered by matchCommands on
 * each render, so the component keeps no state of its own.
 */
import { Text } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { riseIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { ScrollArea } from '@/ui/ScrollArea';
import { matchCommands } from './botRules';
import { useBotInfo } from './useBotInfo';

interface BotCommandSuggestionsProps {
  botUserId?: string;
  /** Text of the message field. */
  text: string;
  /**
   * Gets the slash, the command and a space. Picking "help" passes "/help ", ready for an argument
   * to be typed.
   */
  onPick: (text: string) => void;
}

/** Lists the bot's commands that match what was typed after a "/". */
export function BotCommandSuggestions({ botUserId, text, onPick }: BotCommandSuggestionsProps) {
  const styles = useStyles();
  // Without bot info there are no commands to match, and the panel stays away.
  const commands = matchCommands(text, useBotInfo(botUserId)?.commands ?? []);
  if (commands.length === 0) return null;
  return (
    <MotionView style={[styles.panel, riseIn, lasting(200)]}>
      <ScrollArea style={styles.list}>
        {commands.map(({ command, description }) => (
          <Pressy
            key={command}
            aria-label={`/${command}`}
            onPress={() => onPick(`/${command} `)}
            scaleTo={0.98}
            hoverStyle={styles.hovered}
            style={styles.row}
          >
            <Text style={styles.command}>{`/${command}`}</Text>
            <Text numberOfLines={1} style={styles.description}>
              {description}
            </Text>
          </Pressy>
        ))}
      </ScrollArea>
    </MotionView>
  );
}

/**
 * The list grows to a height of 220, which is five rows of 44, and scrolls beyond that.
 */
const useStyles = makeStyles((c, type, f) => ({
  panel: {
    padding: 6,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.panel,
  },
  list: { maxHeight: 220 },
  row: {
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 10,
    borderRadius: 10,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint2 },
  command: { fontFamily: f.monoMedium, fontSize: 14, color: c.accentText },
  description: { ...type.bodyMuted, flex: 1 },
}));
