/**
 * Must be called before the camera looks for codes. Does nothing on phones, where the reader is
 * built in.
 */
export async function prepareQrReader(): Promise<void> {}
