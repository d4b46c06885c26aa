import { ChannelScreen } from '@/spaces/channel/ChannelScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(ChannelScreen);
