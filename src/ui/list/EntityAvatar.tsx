import { View } from 'react-native';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '../Avatar';
import { Icon, type IconName } from '../icons/Icon';

interface EntityAvatarProps {
  name: string;
  dataUri?: string | null;
  size?: number;
  /** Shown if there is neither a photo nor a name. */
  icon?: IconName;
}

/** The avatar of a group, a channel, a community or a bot. */
export function EntityAvatar({ name, dataUri, size = 48, icon }: EntityAvatarProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const box = { width: size, height: size, borderRadius: Math.round(size * 0.3) };

  // Only show embedded images. Loading one from an address would tell its host who is looking.
  if (dataUri?.startsWith('data:image/'))
    return (
      <View aria-hidden style={[styles.picture, box]}>
        <Picture source={dataUri} fit="cover" />
      </View>
    );
  if (!icon || name.trim()) return <Avatar square name={name || '?'} size={size} />;
  return (
    <View style={[styles.tile, box]}>
      <Icon name={icon} size={size * 0.45} color={c.accentText} />
    </View>
  );
}

const useStyles = makeStyles((c) => ({
  picture: { overflow: 'hidden', backgroundColor: c.raised },
  tile: {
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.accentTint,
  },
}));
