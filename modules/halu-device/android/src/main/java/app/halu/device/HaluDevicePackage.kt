package app.halu.device

import android.app.Application
import android.content.Context
import com.facebook.react.modules.network.OkHttpClientProvider
import expo.modules.core.interfaces.ApplicationLifecycleListener
import expo.modules.core.interfaces.Package
import java.util.concurrent.TimeUnit
import okhttp3.Interceptor
import okhttp3.Response

/** Timeout of a response. The app cancels the request a second later, see `backendFetch.ts`. */
private const val ANSWER_LIMIT_MS = 19_000L

class HaluDevicePackage : Package {
  override fun createApplicationLifecycleListeners(
    context: Context?
  ): List<ApplicationLifecycleListener> =
    listOf(
      object : ApplicationLifecycleListener {
        // A module's `OnCreate` would be too late for `fetch`, which creates its client in its own.
        override fun onCreate(application: Application) {
          OkHttpClientProvider.setOkHttpClientFactory {
            OkHttpClientProvider.createClientBuilder(application)
              .addInterceptor(::proceedInTime)
              .build()
          }
        }
      }
    )
}

/**
 * After a timeout, OkHttp checks the connection and replaces a dead one. React Native switches all
 * timeouts off, so that a dead connection was used for about 15 minutes. Regular pings are no
 * solution: on a slow connection they wait behind an upload, and would break it off.
 */
private fun proceedInTime(chain: Interceptor.Chain): Response {
  val request = chain.request()
  // A large request needs longer to be sent, here over 8 kbit/s.
  val limitMs = maxOf(ANSWER_LIMIT_MS, request.body?.contentLength() ?: 0).toInt()
  val response = chain.withReadTimeout(limitMs, TimeUnit.MILLISECONDS).proceed(request)
  // Only the beginning of the response is limited.
  response.body?.source()?.timeout()?.clearTimeout()
  return response
}
