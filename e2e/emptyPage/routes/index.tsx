import { Text } from 'react-native';

export default () => <Text>Nothing</Text>;
