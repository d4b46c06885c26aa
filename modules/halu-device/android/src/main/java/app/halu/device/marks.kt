package app.halu.device

import android.graphics.Canvas
import android.graphics.Paint
import android.text.Layout
import com.facebook.react.bridge.ReactContext
import com.facebook.react.common.annotations.UnstableReactNativeAPI
import com.facebook.react.fabric.FabricUIManager
import com.facebook.react.uimanager.PixelUtil
import com.facebook.react.uimanager.UIManagerHelper
import com.facebook.react.uimanager.common.UIManagerType
import com.facebook.react.views.text.TextEffectSpanFactory
import com.facebook.react.views.text.internal.span.CanvasEffectSpan

/** Lets texts have a "mark" behind some of their words. */
@OptIn(UnstableReactNativeAPI::class)
internal fun drawMarks(context: ReactContext) {
  val screen = UIManagerHelper.getUIManager(context, UIManagerType.FABRIC) as? FabricUIManager
  screen?.textEffectRegistry?.register(
    "mark",
    TextEffectSpanFactory { props -> Mark(checkNotNull(props).getDouble("color").toInt()) },
  )
}

/** A coloured background with round corners, drawn on each line that the words take up. */
private class Mark(color: Int) : CanvasEffectSpan() {
  private val paint = Paint(Paint.ANTI_ALIAS_FLAG).also { it.color = color }

  override fun onPreDraw(start: Int, end: Int, canvas: Canvas, layout: Layout) {
    val gap = PixelUtil.toPixelFromDIP(1f)
    val corner = PixelUtil.toPixelFromDIP(3f)
    for (line in layout.getLineForOffset(start)..layout.getLineForOffset(end - 1)) {
      val from = edge(layout, line, start)
      val to = edge(layout, line, end)
      canvas.drawRoundRect(
        minOf(from, to),
        layout.getLineTop(line) + gap,
        maxOf(from, to),
        layout.getLineBottom(line) - gap,
        corner,
        corner,
        paint,
      )
    }
  }

  /** The x position of an offset on this line, or of the nearest end if it is on another line. */
  private fun edge(layout: Layout, line: Int, offset: Int): Float {
    val leftToRight = layout.getParagraphDirection(line) == Layout.DIR_LEFT_TO_RIGHT
    return when {
      offset <= layout.getLineStart(line) ->
        if (leftToRight) layout.getLineLeft(line) else layout.getLineRight(line)
      offset >= layout.getLineVisibleEnd(line) ->
        if (leftToRight) layout.getLineRight(line) else layout.getLineLeft(line)
      else -> layout.getPrimaryHorizontal(offset)
    }
  }
}
