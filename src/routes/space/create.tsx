import { CreateSpaceScreen } from '@/spaces/ui/joining/CreateSpaceScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(CreateSpaceScreen);
