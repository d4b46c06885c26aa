package app.halu.device

import android.view.View
import android.view.ViewTreeObserver
import android.view.inputmethod.InputMethodManager

/**
 * For the field that has the cursor in the window of this view. Android gives a new window the focus
 * only after it has drawn it, and does not listen to fields that ask for the keyboard before.
 */
internal fun showKeyboard(view: View) {
  if (view.hasWindowFocus()) return askForKeyboard(view)

  view.viewTreeObserver.addOnWindowFocusChangeListener(
    object : ViewTreeObserver.OnWindowFocusChangeListener {
      override fun onWindowFocusChanged(hasFocus: Boolean) {
        if (!hasFocus) return
        view.viewTreeObserver.removeOnWindowFocusChangeListener(this)
        // The keyboard hears of the window only after its listeners.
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
