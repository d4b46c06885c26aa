/*
 * Connects a web page to the app's request handler. A message is parsed, handed to `onRequest`,
 * and its outcome is returned to the page as a script.
 */
import { GuestPage } from '@/platform/media/GuestPage';
import {
  type BridgeOutcome,
  type BridgeRequest,
  type BridgeResponse,
  bridgeResponse,
  isAllowedNavigation,
  parseBridgeMessage,
  responseInjection,
} from './bridge';
import { BRIDGE_CLIENT_JS } from './page/bridgeClient';

interface MiniAppViewProps {
  url: string;
  title: string;
  onRequest: (request: BridgeRequest) => Promise<BridgeOutcome>;
}

/** Sent after any exception, so that the page doesn't learn the reason. */
const FAILED: BridgeOutcome = { ok: false, error: 'Request failed' };

export function MiniAppView({ url, title, onRequest }: MiniAppViewProps) {
  async function answer(message: unknown): Promise<BridgeResponse | null> {
    // An invalid message gives null here, so `onRequest` isn't called and there is no response.
    // The request's id goes into the response, which lets the page match the two.
    const request = parseBridgeMessage(message);
    return request && bridgeResponse(request.id, await onRequest(request).catch(() => FAILED));
  }

  return (
    <GuestPage
      url={url}
      title={title}
      script={BRIDGE_CLIENT_JS}
      isOwnAddress={(address) => isAllowedNavigation(address, url)}
      onMessage={answer}
      answerScript={(response) => responseInjection(response, url)}
    />
  );
}
