import { useRef } from 'react';
import { type GestureResponderEvent, View, type ViewProps } from 'react-native';

export interface Drag {
  /** Distance from the left edge of the area. */
  x: number;
  /** Distance from the point where the drag started. */
  dx: number;
  dy: number;
}

export interface DragAreaProps extends ViewProps {
  onDragStart(drag: Drag): void;
  onDrag(drag: Drag): void;
  onDragEnd(drag: Drag): void;
  /** The system or another view has taken over the touch. */
  onDragCancel(): void;
}

/**
 * Follows a finger or the mouse from press to release. The views around it don't get these events.
 */
export function DragArea({
  onDragStart,
  onDrag,
  onDragEnd,
  onDragCancel,
  ...props
}: DragAreaProps) {
  const start = useRef({ x: 0, pageX: 0, pageY: 0 });

  function dragOf({ nativeEvent }: GestureResponderEvent): Drag {
    const dx = nativeEvent.pageX - start.current.pageX;
    return { x: start.current.x + dx, dx, dy: nativeEvent.pageY - start.current.pageY };
  }

  return (
    <View
      {...props}
      onStartShouldSetResponder={() => true}
      onResponderGrant={(event) => {
        const { locationX: x, pageX, pageY } = event.nativeEvent;
        start.current = { x, pageX, pageY };
        onDragStart(dragOf(event));
        // Keeps lists from scrolling and rows from swiping during the drag.
        return true;
      }}
      onResponderMove={(event) => onDrag(dragOf(event))}
      onResponderRelease={(event) => onDragEnd(dragOf(event))}
      onResponderTerminationRequest={() => false}
      onResponderTerminate={onDragCancel}
    />
  );
}
