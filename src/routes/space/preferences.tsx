import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';
import { SpacesPreferencesScreen } from '@/spaces/ui/preferences/SpacesPreferencesScreen';

export default withSpacesTheme(SpacesPreferencesScreen);
