import { SpaceSettingsScreen } from '@/spaces/admin/SpaceSettingsScreen';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(SpaceSettingsScreen);
