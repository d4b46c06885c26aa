import { CreateSpaceScreen } from '@/spaces/joining/CreateSpaceScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(CreateSpaceScreen);
