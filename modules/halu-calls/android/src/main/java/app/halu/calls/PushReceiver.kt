package app.halu.calls

import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.os.PowerManager

/**
 * A push wakes the phone, which may sleep again as soon as Firebase has handed it on: before our
 * JavaScript has started, and the call rings.
 */
class PushReceiver : BroadcastReceiver() {
  override fun onReceive(context: Context, intent: Intent) {
    // The mark of a push that Android shows by itself.
    if (intent.hasExtra("gcm.n.e")) return
    context.getSystemService(PowerManager::class.java)
      .newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "halu:push")
      .acquire(AWAKE_MS)
  }

  companion object {
    private const val AWAKE_MS = 15_000L
  }
}
