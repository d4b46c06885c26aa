import { SpaceSettingsScreen } from '@/spaces/ui/admin/SpaceSettingsScreen';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(SpaceSettingsScreen);
