import { SpacesHome } from '@/spaces/home/SpacesHome';
import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';

export default withSpacesTheme(SpacesHome);
