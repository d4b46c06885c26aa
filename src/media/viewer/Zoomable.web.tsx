/*
 * Lets a wheel, a mouse or two fingers enlarge and move the children. The gestures arrive at a
 * Pressable that lies over the content, while the transform belongs to the View beneath it, so the
 * rectangle measured for a gesture doesn't change with the zoom. Pointer positions are kept in
 * refs, since they aren't drawn. Moves and turns of the wheel become calls of `moveBy` or
 * `zoomAt`, which return a zoom within its limits.
 */
import { type ComponentRef, type PointerEvent, useEffect, useRef, useState } from 'react';
import { Pressable, StyleSheet, View, type ViewStyle } from 'react-native';
import type * as phone from './Zoomable';
import { CLOSE, type Frame, moveBy, WHOLE, zoomAt } from './zoom';

type Point = { x: number; y: number };

/** Maximum movement of a click in pixels, because a mouse moves a little while it clicks. */
const TREMBLE = 6;

/** Zooms with the mouse wheel, two fingers or a double click. */
export const Zoomable: typeof phone.Zoomable = ({ label, onTap, children }) => {
  const [zoom, setZoom] = useState(WHOLE);
  const area = useRef<ComponentRef<typeof View>>(null);
  const fingers = useRef(new Map<number, Point>());
  const pressedAt = useRef<Point>({ x: 0, y: 0 });

  useEffect(() => {
    // On the web the ref holds a DOM element, although its type describes a native view.
    const element = area.current as unknown as HTMLElement;
    const turnWheel = (event: WheelEvent) => {
      // Otherwise two fingers on a touch pad would zoom the whole page.
      event.preventDefault();
      const { clientX, clientY, deltaY } = event;
      // Exponential, so that opposite turns cancel out: a `deltaY` of -300 gives about 2.72 and
      // 300 gives about 0.37, and their product is 1.
      const factor = Math.exp(-deltaY / 300);
      setZoom((now) => zoomAt(now, factor, clientX, clientY, element.getBoundingClientRect()));
    };
    // `preventDefault` has no effect in a passive listener, so this one is added by hand.
    element.addEventListener('wheel', turnWheel, { passive: false });
    return () => element.removeEventListener('wheel', turnWheel);
  }, []);

  function press(event: PointerEvent) {
    pressedAt.current = pointOf(event);
    fingers.current.set(event.pointerId, pressedAt.current);
  }

  function move(event: PointerEvent) {
    // A pointer without an entry isn't pressed, for example a mouse that only passes over.
    const before = fingers.current.get(event.pointerId);
    if (!before) return;
    const here = pointOf(event);
    fingers.current.set(event.pointerId, here);
    const frame: Frame = event.currentTarget.getBoundingClientRect();
    // Compares objects and not coordinates, so a second finger is found even at the same place.
    const other = [...fingers.current.values()].find((finger) => finger !== here);
    if (!other) {
      setZoom((now) => moveBy(now, here.x - before.x, here.y - before.y, frame));
      return;
    }
    // Fingers that were 100 pixels apart and are now 150 apart give 1.5. The minimum of 1 prevents
    // a division by zero.
    const factor = distance(other, here) / Math.max(1, distance(other, before));
    const middle = { x: (here.x + other.x) / 2, y: (here.y + other.y) / 2 };
    setZoom((now) => zoomAt(now, factor, middle.x, middle.y, frame));
  }

  // Leaving also ends a press. A pointer that stayed in the map would count as a second finger in
  // the next drag.
  const release = ({ pointerId }: PointerEvent) => fingers.current.delete(pointerId);

  function click(event: MouseEvent) {
    const here = pointOf(event);
    // A drag ends with a click too, so a click far from its press is not a tap.
    if (distance(here, pressedAt.current) > TREMBLE) return;
    onTap();
    // `detail` counts clicks in a row. A double click therefore calls `onTap` twice, and its
    // second click also changes the zoom.
    if (event.detail !== 2) return;
    const frame = { width: window.innerWidth, height: window.innerHeight };
    // In a window 400 wide, a double click at 100 gives scale 2.5 and an `x` of 150, which keeps
    // that point under the mouse.
    setZoom(({ scale }) => (scale === 1 ? zoomAt(WHOLE, CLOSE, here.x, here.y, frame) : WHOLE));
  }

  const { scale, x, y } = zoom;
  return (
    <>
      <View
        style={[
          StyleSheet.absoluteFill,
          { transform: [{ translateX: x }, { translateY: y }, { scale }] },
        ]}
      >
        {children}
      </View>
      <Pressable
        ref={area}
        role="button"
        aria-label={label}
        onPress={({ nativeEvent }) => click(nativeEvent as unknown as MouseEvent)}
        {...({
          onPointerDown: press,
          onPointerMove: move,
          onPointerUp: release,
          onPointerLeave: release,
        } as object)}
        style={[StyleSheet.absoluteFill, OWN_GESTURES]}
      />
    </>
  );
};

const pointOf = ({ clientX: x, clientY: y }: { clientX: number; clientY: number }): Point => ({
  x,
  y,
});

const distance = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);

// React Native's types don't include `touchAction`.
const OWN_GESTURES = { touchAction: 'none', cursor: 'default' } as ViewStyle;
