import { SpacesHome } from '@/spaces/ui/home/SpacesHome';
import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';

export default withSpacesTheme(SpacesHome);
