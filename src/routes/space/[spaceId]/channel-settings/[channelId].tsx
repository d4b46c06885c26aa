import { ChannelSettingsScreen } from '@/spaces/ui/admin/ChannelSettingsScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(ChannelSettingsScreen);
