/**
 * The simulated device on which a test or a bot runs the app. Only `platform/*.node.ts` files use
 * it. `values`, `secrets` and `folder` survive a restart of the app. `step` and `over` belong to
 * one run.
 */
declare const thisDevice: {
  /** Empty at first. */
  readonly folder: string;
  /** The contents of the phone's key-value store. */
  readonly values: Map<string, string>;
  /** The contents of the phone's secure storage. */
  readonly secrets: Map<string, string>;
  /** Wraps every access to the device, so that a test can end the app at any of them. */
  step<T>(work: () => T | Promise<T>): Promise<T>;
  /** Aborted when this run of the app ends. */
  readonly over: AbortSignal;
  /** Whether the app is in the foreground, and the listeners for changes. */
  readonly foreground: { isOn: boolean; readonly listeners: Set<(isOn: boolean) => void> };
};
