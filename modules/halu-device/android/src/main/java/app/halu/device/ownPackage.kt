package app.halu.device

import android.content.Context
import android.content.pm.PackageManager

/**
 * Whether a package file is a newer version of this app, signed with our key. Returns false if
 * Android can't read the file or its signature is invalid.
 *
 * An older package could be published under a new version, by mistake or by an intruder on the web
 * host. Each phone would then be asked to install it, again and again.
 *
 * Android 8 lacks the newer `GET_SIGNING_CERTIFICATES`, and Android 9 ignores it for files. If our key
 * was replaced, `GET_SIGNATURES` returns the oldest one, which both versions have.
 */
@Suppress("DEPRECATION")
internal fun isOwnUpdate(context: Context, path: String): Boolean {
  val manager = context.packageManager
  val installed = manager.getPackageInfo(context.packageName, PackageManager.GET_SIGNATURES)
  val offered = manager.getPackageArchiveInfo(path, PackageManager.GET_SIGNATURES) ?: return false
  val keys = offered.signatures.orEmpty().toSet()
  return offered.packageName == installed.packageName &&
    offered.versionCode > installed.versionCode &&
    keys.isNotEmpty() &&
    keys == installed.signatures.orEmpty().toSet()
}
