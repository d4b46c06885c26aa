import { Pressable, type ViewStyle } from 'react-native';
import Animated, {
  type CSSAnimationKeyframes,
  createAnimatedComponent,
  linear,
} from 'react-native-reanimated';

export { useReducedMotion } from 'react-native-reanimated';

/**
 * Views that run animations. On a phone, reanimated runs them outside of the thread that renders
 * screens.
 */
export const EngineView = Animated.View;
export const EnginePressable = createAnimatedComponent(Pressable);

export type Keyframes = CSSAnimationKeyframes<ViewStyle>;
export const keyframeStyle = (frames: Keyframes) => ({ animationName: frames });
export const timingFunction = (points: number[]) => linear(...points);
export const propertyList = (properties: (keyof ViewStyle)[]) => properties;

/** How a modal window appears and disappears. */
export const modalAnimation: 'fade' | 'none' = 'fade';
