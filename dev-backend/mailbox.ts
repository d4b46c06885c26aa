import { json, type Service } from './http.ts';
import { type Html, html, page } from './page.ts';

/** An email, or a text message if it goes to a phone number. */
export interface Message {
  to: string;
  subject: string;
  text: string;
  link?: string;
  code?: string;
  sentAt: Date;
}

/** Keeps what the hosted service would send, for people who try the app and for tests. */
export interface Mailbox {
  /** Newest first. */
  messages: readonly Message[];
  send(message: Omit<Message, 'sentAt'>): void;
  serve: Service;
}

const MOST_MESSAGES = 200;

export function createMailbox(): Mailbox {
  const messages: Message[] = [];
  return {
    messages,
    send(message) {
      messages.unshift({ ...message, sentAt: new Date() });
      messages.splice(MOST_MESSAGES);
    },
    serve: async ({ path }) =>
      path === ''
        ? page('Emails and codes', show(messages), KEEP_UP_TO_DATE)
        : json(404, { message: 'Nothing is served here.' }),
  };
}

const show = (messages: Message[]) => html`<main>
  <h1>Emails and codes</h1>
  <p class="faint">Emails and text messages that Halu would send stay on this machine.</p>
  ${messages.length ? messages.map(showMessage) : html`<article>Nothing has been sent yet.</article>`}
</main>`;

const showMessage = ({ to, subject, text, link, code, sentAt }: Message): Html => html`<article>
  <h2>${subject}</h2>
  <div class="faint">To ${to}, ${sentAt.toLocaleTimeString()}</div>
  <p>${text}</p>
  ${code ? html`<div class="code">${code}</div>` : ''}
  ${link ? html`<p><a href="${link}">Open the link</a></p>` : ''}
</article>`;

// Replaces the page only after a change, so that a code stays selected while it is copied.
const KEEP_UP_TO_DATE = `
setInterval(async () => {
  const answer = await fetch(location.href).catch(() => null);
  if (!answer?.ok) return;
  const news = new DOMParser().parseFromString(await answer.text(), 'text/html');
  const [shown, current] = [document, news].map((page) => page.querySelector('main'));
  if (shown.innerHTML !== current.innerHTML) shown.replaceWith(current);
}, 1000);
`;
