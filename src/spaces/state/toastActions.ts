/*
 * Shows short notices and wraps backend operations, so that their failures become such notices
 * instead of rejections.
 */
import { generateUUID } from '@/core/backend';
import { failureText } from '../backend/refusals';
import type { Store, ToastActions } from './storeShape';

const MAX_TOASTS = 3;
const LIFE_MS = { error: 4200, success: 2600, info: 2600 };

export const toastActions = ({ getState: get, setState: set }: Store): ToastActions => ({
  toast(text, kind = 'error') {
    const id = generateUUID();
    // Keeps the newest three: adding d to a, b, c leaves b, c, d.
    set(({ toasts }) => ({ toasts: [...toasts, { id, kind, text }].slice(-MAX_TOASTS) }));
    setTimeout(() => get().dismissToast(id), LIFE_MS[kind]);
  },

  dismissToast: (id) =>
    set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),

  async run(operation, successText) {
    const { backend, toast } = get();
    if (!backend) return;
    try {
      const result = await operation(backend);
      // The account changed meanwhile, so its result is dropped, even though the operation
      // succeeded.
      if (get().backend !== backend) return;
      if (successText) toast(successText, 'success');
      return result;
    } catch (error) {
      if (get().backend === backend) toast(failureText(error));
    }
  },
});
