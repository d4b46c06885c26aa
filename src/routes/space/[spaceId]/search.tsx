import { withSpacesTheme } from '@/spaces/ui/kit/withSpacesTheme';
import { SearchScreen } from '@/spaces/ui/search/SearchScreen';

export default withSpacesTheme(SearchScreen);
