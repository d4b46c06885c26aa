import { router } from 'expo-router';
import { Keyboard } from 'react-native';
import { create } from 'zustand';
import { onSignedOut } from '@/core/auth/signOutSteps';
import type { TextKey } from '@/i18n/translate';
import { hasOpenWindow } from '@/ui/Modal';
import { orTell } from '@/ui/orTell';
import { type CallRequest, callService, type GroupCallRequest } from './callService';

/**
 * The actions behind the call buttons of all screens. In the chat of a running call, the buttons
 * return to that call.
 */

export function openCallScreen(id: string): void {
  router.push({ pathname: '/call/[id]', params: { id } });
}

/** Id of the call that is shown over an open sheet. */
export const useCallWindow = create<{ id: string | null }>()(() => ({ id: null }));

/** Shows an incoming call, whatever the person is doing. */
export function showArrivingCall(id: string): void {
  Keyboard.dismiss();
  if (hasOpenWindow()) useCallWindow.setState({ id });
  else openCallScreen(id);
}

onSignedOut(() => useCallWindow.setState({ id: null }));

export const placeCall = (request: CallRequest, failure: TextKey = 'calls.failed') =>
  startOrReturn(request.conversationId, failure, () => callService.startCall(request));

export const placeGroupCall = (request: GroupCallRequest, failure: TextKey = 'calls.failed') =>
  startOrReturn(request.conversationId, failure, () => callService.startGroupCall(request));

export const joinGroupCall = (request: GroupCallRequest & { callId: string }) =>
  orTell(
    'groupCall.joinFailed',
    callService.joinGroupCall(request).then(() => openCallScreen(request.callId)),
  );

/** If this chat has a running call, opens its screen and returns true. */
export function returnToCallIn(conversationId: string): boolean {
  const record = callService.current?.record;
  if (record?.conversationId !== conversationId) return false;
  openCallScreen(record.id);
  return true;
}

/**
 * True while the microphone opens and the server creates the call. The button can still be tapped
 * then.
 */
let isStarting = false;

async function startOrReturn(
  conversationId: string,
  failure: TextKey,
  start: () => Promise<string>,
) {
  if (isStarting || returnToCallIn(conversationId)) return;
  isStarting = true;
  await orTell(failure, start().then(openCallScreen));
  isStarting = false;
}
