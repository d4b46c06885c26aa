import { DiscoverScreen } from '@/spaces/joining/DiscoverScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(DiscoverScreen);
