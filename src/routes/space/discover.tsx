import { DiscoverScreen } from '@/spaces/ui/joining/DiscoverScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(DiscoverScreen);
