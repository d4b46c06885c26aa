import { AndroidConfig, type ConfigPlugin, withAndroidManifest } from 'expo/config-plugins';

/** Added to the changes that the template already lists. */
const CHANGES =
  'colorMode|density|fontScale|fontWeightAdjustment|layoutDirection|locale|navigation|touchscreen';

/**
 * For each change that is not listed, such as a newly connected keyboard, Android replaces the
 * window of the running app. The person would then be back at the first screen, and out of their
 * call.
 */
const withOneWindow: ConfigPlugin = (config) =>
  withAndroidManifest(config, (config) => {
    const activity = AndroidConfig.Manifest.getMainActivityOrThrow(config.modResults);
    activity.$['android:configChanges'] += `|${CHANGES}`;
    return config;
  });

export default withOneWindow;
