import { requireNativeModule } from 'expo';
import { AppRegistry } from 'react-native';

/** In `modules/halu-calls`. */
const HaluCalls = requireNativeModule<{
  startTask(name: string): Promise<void>;
  startService(title: string, text: string): Promise<void>;
  stopService(): Promise<void>;
}>('HaluCalls');

const TASK = 'HaluCall';
/** One for each task that is about to start. */
const ends: Promise<void>[] = [];

AppRegistry.registerHeadlessTask(TASK, () => async () => ends.shift());

/**
 * Android runs no timer of an app that is not in front, except while one of its tasks is unfinished.
 * Gives the function that finishes this one.
 */
export function keepTimersRunning(): () => void {
  let finish = () => {};
  ends.push(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  HaluCalls.startTask(TASK).catch(complain);
  return finish;
}

/**
 * Android takes microphone, camera and at last the process from an app that is not in front, unless
 * it shows that it is at work. Can be called again; gives the function that ends it.
 */
export function showOngoingCall({ title, text }: { title: string; text: string }): () => void {
  HaluCalls.startService(title, text).catch(complain);
  return () => void HaluCalls.stopService().catch(complain);
}

const complain = (error: Error) =>
  console.warn('[Android] work in the background may stop:', error.message);
