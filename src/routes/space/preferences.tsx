import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';
import { SpacesPreferencesScreen } from '@/spaces/preferences/SpacesPreferencesScreen';

export default withSpacesTheme(SpacesPreferencesScreen);
