import { ChannelScreen } from '@/spaces/ui/ChannelScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(ChannelScreen);
