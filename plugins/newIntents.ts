import { type ConfigPlugin, withMainActivity } from 'expo/config-plugins';

const IMPORTS = `
import android.content.Intent
import expo.modules.notifications.service.delegates.ExpoNotificationLifecycleListener
import expo.modules.quickactions.QuickActionsReactActivityLifecycleListener
`;

const FORGET_OLD = `// What first opened Halu is not a new tap.
    val isFromHistory = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (savedInstanceState != null || isFromHistory) intent = Intent()
    `;

const KEEP_NEW = `  override fun onNewIntent(intent: Intent) {
    // React Native asks for its link later.
    setIntent(intent)
    super.onNewIntent(intent)
    if (reactDelegate != null) return
    // The app is not loaded yet, and Expo hands nothing on. So this counts as what has opened Halu.
    listOf(ExpoNotificationLifecycleListener(), QuickActionsReactActivityLifecycleListener(this))
      .forEach { it.onCreate(this, null) }
  }

`;

/**
 * When Android recreates a window, it passes the intent of the first one again. The packages would
 * take that for a new tap. People who return to the app would then be in the chat of that time, and
 * a tap on another message would lead there, too.
 */
const withNewIntents: ConfigPlugin = (config) =>
  withMainActivity(config, (config) => {
    const { contents } = config.modResults;
    if (contents.includes(KEEP_NEW)) return config;
    config.modResults.contents = contents
      .replace(/^package .*\n/, `$&${IMPORTS}`)
      .replace(/class MainActivity .*\n/, `$&${KEEP_NEW}`)
      .replace('super.onCreate(null)', `${FORGET_OLD}$&`);
    return config;
  });

export default withNewIntents;
