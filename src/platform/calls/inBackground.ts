import { requireNativeModule } from 'expo';
import { AppRegistry } from 'react-native';

/** The native module in `modules/halu-calls`. */
const HaluCalls = requireNativeModule<{
  startTask(name: string): Promise<void>;
  startService(title: string, text: string): Promise<void>;
  stopService(): Promise<void>;
}>('HaluCalls');

const TASK = 'HaluCall';
/** For each task that is about to start, a promise that resolves when the task should end. */
const ends: Promise<void>[] = [];

AppRegistry.registerHeadlessTask(TASK, () => async () => ends.shift());

/**
 * Starts a task, because Android stops an app's timers in the background unless a task is running.
 * Returns a function that ends the task.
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
 * Shows a notification for the running call. Without one, Android takes the microphone and camera
 * from an app in the background, and finally ends it. Can be called repeatedly. Returns a function
 * that removes the notification.
 */
export function showOngoingCall({ title, text }: { title: string; text: string }): () => void {
  HaluCalls.startService(title, text).catch(complain);
  return () => void HaluCalls.stopService().catch(complain);
}

const complain = (error: Error) =>
  console.warn('[Android] could not update the call notification:', error.message);
