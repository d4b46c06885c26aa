import { ChannelSettingsScreen } from '@/spaces/admin/ChannelSettingsScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(ChannelSettingsScreen);
