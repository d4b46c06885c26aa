import { type PointerEvent, type SyntheticEvent, useRef } from 'react';
import { View, type ViewStyle } from 'react-native';
import type * as phone from './DragArea';

/**
 * Uses pointer events. In a browser, React Native's own touch events end when a long press would
 * open the browser's menu, and they can't be kept from the elements around the area.
 */
export const DragArea: typeof phone.DragArea = ({
  onDragStart,
  onDrag,
  onDragEnd,
  onDragCancel,
  style,
  ...props
}) => {
  const start = useRef<{ x: number; pageX: number; pageY: number } | null>(null);

  function dragOf({ pageX, pageY }: PointerEvent): phone.Drag {
    const from = start.current ?? { x: 0, pageX, pageY };
    return { x: from.x + pageX - from.pageX, dx: pageX - from.pageX, dy: pageY - from.pageY };
  }

  const pointer = {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      const { currentTarget, clientX, pageX, pageY, pointerId } = event;
      currentTarget.setPointerCapture(pointerId);
      start.current = { x: clientX - currentTarget.getBoundingClientRect().left, pageX, pageY };
      onDragStart(dragOf(event));
    },
    onPointerMove: (event: PointerEvent) => start.current && onDrag(dragOf(event)),
    onPointerUp(event: PointerEvent) {
      if (!start.current) return;
      const drag = dragOf(event);
      start.current = null;
      onDragEnd(drag);
    },
    onLostPointerCapture() {
      if (start.current) onDragCancel();
      start.current = null;
    },
    onContextMenu: (event: SyntheticEvent) => start.current && event.preventDefault(),
  };

  return <View {...props} {...UNHEARD} {...(pointer as object)} style={[KEPT, style]} />;
};

const stop = (event: SyntheticEvent) => event.stopPropagation();

const UNHEARD = {
  onMouseDown: stop,
  onMouseMove: stop,
  onMouseUp: stop,
  onTouchStart: stop,
  onTouchMove: stop,
  onTouchEnd: stop,
  onTouchCancel: stop,
} as object;

// React Native's types lack some of these styles.
const KEPT = { touchAction: 'none', userSelect: 'none', cursor: 'pointer' } as ViewStyle;
