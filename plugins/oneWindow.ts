import { AndroidConfig, type ConfigPlugin, withAndroidManifest } from 'expo/config-plugins';

/** Beside those that the template already names. */
const CHANGES =
  'colorMode|density|fontScale|fontWeightAdjustment|layoutDirection|locale|navigation|touchscreen';

/**
 * For each change that is not named, such as a keyboard that is plugged in, Android replaces the
 * window of the running app: the person would be back at the first screen, and out of their call.
 */
const withOneWindow: ConfigPlugin = (config) =>
  withAndroidManifest(config, (config) => {
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(config.modResults);
    activity.$['android:configChanges'] += `|${CHANGES}`;
    return config;
  });

export default withOneWindow;
