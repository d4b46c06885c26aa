import { SpaceFilesScreen } from '@/spaces/files/SpaceFilesScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(SpaceFilesScreen);
