import { copyText } from '@/platform/system/clipboard';
import { notify } from '@/ui/dialogs';
import { shareText } from '@/ui/shareLink';

/** Without a sheet for sharing the text is copied, and failing that shown, to be copied by hand. */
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
