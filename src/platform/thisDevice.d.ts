/**
 * The device on which a test or a bot runs the app; only `platform/*.node.ts` files know it.
 * `values` and `folder` outlive the app, `step` and `over` belong to one run of it.
 */
declare const thisDevice: {
  /** A new, empty folder at first; survives restarts of the app. */
  readonly folder: string;
  /** What a phone keeps in its key-value store. */
  readonly values: Map<string, string>;
  /** What a phone keeps in its secure store. */
  readonly secrets: Map<string, string>;
  /** Every access to the device is a step: a test can end the app at any of them. */
  step<T>(work: () => T | Promise<T>): Promise<T>;
  /** Aborted when this run of the app ends. */
  readonly over: AbortSignal;
  /** Whether the app is in front, and who wants to know when that changes. */
  readonly foreground: { isOn: boolean; readonly listeners: Set<(isOn: boolean) => void> };
};
