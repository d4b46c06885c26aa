package app.halu.device

import android.graphics.Bitmap
import android.view.View
import android.view.ViewGroup
import android.webkit.ConsoleMessage
import android.webkit.WebChromeClient
import android.webkit.WebStorage
import android.webkit.WebView
import androidx.webkit.WebStorageCompat
import androidx.webkit.WebViewFeature

internal fun webViewIn(view: View): WebView? = when (view) {
  is WebView -> view
  is ViewGroup -> (0 until view.childCount).firstNotNullOfOrNull { webViewIn(view.getChildAt(it)) }
  else -> null
}

/**
 * By default, a page may use whatever Halu itself may use, and saves its files in "Downloads".
 * Pages that are loaded after `done` was called can do neither, and find nothing that an earlier
 * page has stored.
 */
internal fun confine(webView: WebView, done: () -> Unit) {
  webView.webChromeClient = GuestChromeClient()
  webView.setDownloadListener(null)
  val storage = WebStorage.getInstance()
  if (WebViewFeature.isFeatureSupported(WebViewFeature.DELETE_BROWSING_DATA)) {
    WebStorageCompat.deleteBrowsingData(storage, done)
  } else {
    // An older web view keeps its caches and service workers.
    storage.deleteAllData()
    done()
  }
}

/** By default, Android refuses pages the microphone, camera, location, files and windows. */
private class GuestChromeClient : WebChromeClient() {
  /** Some web views end the app if a video has no poster and this returns null. */
  override fun getDefaultVideoPoster(): Bitmap = Bitmap.createBitmap(1, 1, Bitmap.Config.ARGB_8888)

  /** Keeps what a page logs out of the phone's log. */
  override fun onConsoleMessage(message: ConsoleMessage) = true
}
