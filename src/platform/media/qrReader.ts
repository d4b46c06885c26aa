/** Before the camera looks for codes. The phone's reader is built in. */
export async function prepareQrReader(): Promise<void> {}
