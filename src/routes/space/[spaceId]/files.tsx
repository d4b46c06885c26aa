import { SpaceFilesScreen } from '@/spaces/ui/files/SpaceFilesScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(SpaceFilesScreen);
