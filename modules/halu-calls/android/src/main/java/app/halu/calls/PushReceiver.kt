package app.halu.calls

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.os.PowerManager

/**
 * Keeps the phone awake after a push. Otherwise it may sleep again as soon as Firebase has passed
 * the push on, before our JavaScript has started and the call rings.
 */
class PushReceiver : BroadcastReceiver() {
  override fun onReceive(context: Context, intent: Intent) {
    // Only a push that Android shows by itself has this field.
    if (intent.hasExtra("gcm.n.e")) return
    context.getSystemService(PowerManager::class.java)
      .newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "halu:push")
      .acquire(AWAKE_MS)
  }

  companion object {
    private const val AWAKE_MS = 15_000L
  }
}
