import { withSpacesTheme } from '@/spaces/kit/withSpacesTheme';
import { SearchScreen } from '@/spaces/search/SearchScreen';

export default withSpacesTheme(SearchScreen);
