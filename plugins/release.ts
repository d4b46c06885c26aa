import { type ConfigPlugin, withAppBuildGradle } from 'expo/config-plugins';

/** Three numbers below 1000, combined into the one by which Android recognizes a newer package. */
const VERSION = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/;

const OWN_KEY = `
        if (project.hasProperty('HALU_KEYSTORE')) {
            release {
                storeFile file(HALU_KEYSTORE)
                storePassword HALU_KEYSTORE_PASSWORD
                keyAlias 'halu'
                keyPassword HALU_KEYSTORE_PASSWORD
            }
        }`;

/**
 * The template signs releases with a key that everybody has. Any package could then replace Halu
 * and read its data. So a release without our own key stays unsigned, and no phone installs it.
 */
const withRelease: ConfigPlugin = (config) => {
  const [, major, minor, patch] = VERSION.exec(config.version ?? '') ?? [];
  if (!major) throw new Error('"version" in app.json has to be three numbers, such as "1.2.0".');
  const versionCode = Number(major) * 1_000_000 + Number(minor) * 1000 + Number(patch);

  return withAppBuildGradle(
    { ...config, android: { ...config.android, versionCode } },
    (config) => {
      const { contents } = config.modResults;
      if (contents.includes(OWN_KEY)) return config;
      const signed = contents
        .replace(/signingConfigs \{/, `$&${OWN_KEY}`)
        .replace(
          /(buildTypes \{.*?\brelease \{.*?signingConfig) signingConfigs\.debug/s,
          "$1 = signingConfigs.findByName('release')",
        );
      if (!signed.includes(OWN_KEY) || !signed.includes('findByName'))
        throw new Error('The Android template has changed: "release" finds no signing to replace.');
      config.modResults.contents = signed;
      return config;
    },
  );
};

export default withRelease;
