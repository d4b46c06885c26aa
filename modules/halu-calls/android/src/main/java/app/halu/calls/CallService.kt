package app.halu.calls

import android.Manifest
import android.app.Notification
import android.app.NotificationChannel
import android.app.NotificationManager
import android.app.PendingIntent
import android.app.Service
import android.content.Intent
import android.content.pm.PackageManager
import android.content.pm.ServiceInfo
import android.os.Build
import android.os.IBinder
import android.util.Log

/**
 * Shows the notification of a running call. Android then lets Halu keep running and use the
 * microphone and camera.
 */
class CallService : Service() {
  /** The service types with which this service runs in the foreground. */
  private var types = 0

  override fun onBind(intent: Intent?): IBinder? = null

  override fun onStartCommand(intent: Intent?, flags: Int, startId: Int): Int {
    val wanted = allowedTypes()
    if (intent == null || wanted == types) return START_NOT_STICKY
    val notification = notification(intent.getStringExtra(TITLE), intent.getStringExtra(TEXT))
    try {
      if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.R) {
        startForeground(NOTIFICATION_ID, notification, wanted)
      } else {
        startForeground(NOTIFICATION_ID, notification)
      }
      types = wanted
    } catch (refusal: RuntimeException) {
      // Halu has just gone to the background. The app retries with the next change of the call.
      Log.w("HaluCalls", "The call may end in the background", refusal)
    }
    return START_NOT_STICKY
  }

  /** Android refuses a service type if the person has not granted its permission. */
  private fun allowedTypes(): Int {
    val hasCamera = checkSelfPermission(Manifest.permission.CAMERA) == PackageManager.PERMISSION_GRANTED
    val camera = if (hasCamera) ServiceInfo.FOREGROUND_SERVICE_TYPE_CAMERA else 0
    return ServiceInfo.FOREGROUND_SERVICE_TYPE_MICROPHONE or camera
  }

  private fun notification(title: String?, text: String?): Notification {
    val channel = NotificationChannel(CHANNEL, title, NotificationManager.IMPORTANCE_LOW)
    getSystemService(NotificationManager::class.java).createNotificationChannel(channel)
    val app = packageManager.getLaunchIntentForPackage(packageName)
    return Notification.Builder(this, CHANNEL)
      .setSmallIcon(R.drawable.ic_notification)
      .setContentTitle(title)
      .setContentText(text)
      .setCategory(Notification.CATEGORY_CALL)
      .setOngoing(true)
      .setContentIntent(PendingIntent.getActivity(this, 0, app, PendingIntent.FLAG_IMMUTABLE))
      .build()
  }

  companion object {
    const val TITLE = "title"
    const val TEXT = "text"
    private const val CHANNEL = "ongoing_call"
    private const val NOTIFICATION_ID = 1
  }
}
