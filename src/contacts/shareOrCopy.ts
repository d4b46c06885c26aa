import { copyText } from '@/platform/system/clipboard';
import { notify } from '@/ui/dialogs';
import { shareText } from '@/ui/shareLink';

/**
 * Opens the system's share sheet. Without one, the text is copied. If that fails, too, the text is
 * shown, so that the person can copy it.
 */
export async function shareOrCopy(
  title: string,
  message: string,
  copied: { title: string; body: string },
): Promise<void> {
  if (await shareText({ message })) return;
  await copyText(message).then(
    () => notify(copied.title, copied.body),
    () => notify(title, message),
  );
}
