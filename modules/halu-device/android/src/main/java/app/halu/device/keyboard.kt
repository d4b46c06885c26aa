package app.halu.device

import android.view.View
import android.view.ViewTreeObserver
import android.view.inputmethod.InputMethodManager

/**
 * Shows the keyboard for the focused field in the window of this view. Android gives a new window
 * the focus only after drawing it, and ignores fields that ask for the keyboard before that.
 */
internal fun showKeyboard(view: View) {
  if (view.hasWindowFocus()) return askForKeyboard(view)

  view.viewTreeObserver.addOnWindowFocusChangeListener(
    object : ViewTreeObserver.OnWindowFocusChangeListener {
      override fun onWindowFocusChanged(hasFocus: Boolean) {
        if (!hasFocus) return
        view.viewTreeObserver.removeOnWindowFocusChangeListener(this)
        // The keyboard is notified of the window's focus only after these listeners.
        view.post { askForKeyboard(view) }
      }
    },
  )
}

private fun askForKeyboard(view: View) {
  val field = view.rootView.findFocus() ?: return
  if (!field.isInTouchMode || !field.onCheckIsTextEditor()) return
  field.context.getSystemService(InputMethodManager::class.java).showSoftInput(field, 0)
}
