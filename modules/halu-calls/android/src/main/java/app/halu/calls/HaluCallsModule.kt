package app.halu.calls

import android.content.Context
import android.content.Intent
import com.facebook.react.bridge.Arguments
import com.facebook.react.bridge.ReactContext
import com.facebook.react.jstasks.HeadlessJsTaskConfig
import com.facebook.react.jstasks.HeadlessJsTaskContext
import com.oney.WebRTCModule.WebRTCModuleOptions
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.functions.Queues
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Keeps calls running while Halu is in the background. */
class HaluCallsModule : Module() {
  private val context: Context
    get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()

  private val service: Intent
    get() = Intent(context, CallService::class.java)

  override fun definition() = ModuleDefinition {
    Name("HaluCalls")

    // Android shares the screen only while a service runs, which the package leaves off by default.
    OnCreate { WebRTCModuleOptions.getInstance().enableMediaProjectionService = true }

    OnDestroy { appContext.reactContext?.stopService(service) }

    // React Native runs timers in the background until the task's promise has settled.
    AsyncFunction("startTask") { name: String ->
      val task = HeadlessJsTaskConfig(name, Arguments.createMap(), 0, true)
      HeadlessJsTaskContext.getInstance(context as ReactContext).startTask(task)
    }.runOnQueue(Queues.MAIN)

    // Not startForegroundService, because a call that ends before its start would end the app.
    AsyncFunction("startService") { title: String, text: String ->
      context.startService(service.putExtra(CallService.TITLE, title).putExtra(CallService.TEXT, text))
      Unit
    }

    AsyncFunction<Boolean>("stopService") { context.stopService(service) }
  }
}
