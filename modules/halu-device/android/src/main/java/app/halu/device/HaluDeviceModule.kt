package app.halu.device

import android.net.Uri
import android.os.SystemClock
import android.view.View
import android.view.ViewGroup
import com.facebook.react.bridge.ReactContext
import expo.modules.kotlin.Promise
import expo.modules.kotlin.functions.Coroutine
import expo.modules.kotlin.functions.Queues
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import kotlinx.coroutines.Dispatchers
import kotlinx.coroutines.withContext

/** Functions of Android that no package offers. */
class HaluDeviceModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("HaluDevice")

    // Nobody can change this clock, and it continues while the phone sleeps.
    Function("msSinceStart") { SystemClock.elapsedRealtime().toDouble() }

    Function("drawMarks") { drawMarks(appContext.reactContext as ReactContext) }

    AsyncFunction("confineWebView") { frame: View, promise: Promise ->
      val webView = checkNotNull(webViewIn(frame)) { "There is no web view in it" }
      confine(webView) { promise.resolve() }
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("showKeyboard") { window: ViewGroup ->
      window.getChildAt(0)?.let(::showKeyboard)
      Unit
    }.runOnQueue(Queues.MAIN)

    AsyncFunction("isOwnUpdate") Coroutine { file: Uri ->
      // Reads the whole file, which would block the calls of all other modules.
      withContext(Dispatchers.IO) {
        isOwnUpdate(checkNotNull(appContext.reactContext), checkNotNull(file.path))
      }
    }
  }
}
