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
 * The package gives a page whatever Halu itself may use, and puts its files into "Downloads". Pages
 * that come once this is done get neither, and find nothing that an earlier one has stored.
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

/** Left to itself, Android refuses microphone, camera, position, files and windows. */
private class GuestChromeClient : WebChromeClient() {
  /** Some versions end the app where a film has no picture and this gives none. */
  override fun getDefaultVideoPoster(): Bitmap = Bitmap.createBitmap(1, 1, Bitmap.Config.ARGB_8888)

  /** Otherwise what a page prints stands in the phone's log. */
  override fun onConsoleMessage(message: ConsoleMessage) = true
}
