import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import type { MessageRecord, MessageStatus } from '@/core/storage/messageRecord';
import { type App, Device } from './device.ts';

/** Somebody with a new account, signed in on a phone. */
export async function person(name: string): Promise<Person> {
  const somebody = new Person(name);
  const { email, password, username } = somebody;
  const { success, error } = await somebody.account.signUp({
    email,
    password,
    username,
    displayName: name,
  });
  if (!success) throw new Error(`${name} could not sign up: ${error}`);
  await isReachable(somebody.phone.app);
  return somebody;
}

/** They have the app in front of them and hear of what happens. */
export async function people<Names extends string[]>(
  ...names: Names
): Promise<{ [Name in keyof Names]: Person }> {
  const everybody = await Promise.all(names.map(person));
  for (const somebody of everybody) somebody.startsApp();
  return everybody as { [Name in keyof Names]: Person };
}

/** Others can write to the device. A sign-in waits for that only a few seconds. */
function isReachable({ requireSession, sessionService }: App): Promise<void> {
  const { userId, deviceId } = requireSession();
  // It runs already, and gives its promise.
  return sessionService.start(userId, deviceId);
}

export class Person {
  readonly name: string;
  readonly username: string;
  readonly email: string;
  readonly password = 'correct horse 7';
  readonly phone: Device;
  /** The screens that the app has opened because chats were missing. */
  readonly opened: string[] = [];

  // All test files share one backend, so names get a random ending.
  constructor(
    name: string,
    phone = new Device(),
    username = `${name}_${randomUUID().slice(0, 8)}`,
  ) {
    this.name = name;
    this.phone = phone;
    this.username = username;
    this.email = `${username}@test.invalid`;
  }

  get account() {
    return this.phone.app.useAuthStore.getState();
  }

  /** The list of chats. */
  get chats() {
    return this.phone.app.useChatsStore.getState();
  }

  /** The chats that were opened. */
  get messages() {
    return this.phone.app.useMessagesStore.getState();
  }

  /** The call on the screen. */
  get call() {
    return this.phone.app.useCallStore.getState().call;
  }

  get id(): string {
    if (!this.account.user) throw new Error(`${this.name} is not signed in.`);
    return this.account.user.id;
  }

  /** The app on the phone ends, wherever it is, and starts again from what the phone has kept. */
  async restarts() {
    this.phone.start();
    await this.account.initialize();
  }

  /** Another device of the same account. */
  async addsDevice(): Promise<Device> {
    const device = new Device();
    const { success, error } = await device.app.useAuthStore
      .getState()
      .login(this.email, this.password);
    if (!success) throw new Error(`${this.name} could not sign in: ${error}`);
    await isReachable(device.app);
    return device;
  }

  /** The same person with another device in their hands. */
  async takesTablet(): Promise<Person> {
    const same = new Person(this.name, await this.addsDevice(), this.username);
    same.startsApp();
    return same;
  }

  /** As the app does once somebody is signed in. */
  startsApp() {
    const { requireSession, startAccountServices } = this.phone.app;
    const { userId, deviceId } = requireSession();
    startAccountServices(userId, deviceId, (screen) => this.opened.push(screen));
  }

  /** Gives the id of the direct chat with somebody. */
  startsChat(other: { id: string }): Promise<string> {
    return this.phone.app.conversationRepository.createDirectConversation(other.id);
  }

  startsGroup(name: string, ...others: { id: string }[]): Promise<string> {
    const ids = others.map(({ id }) => id);
    return this.phone.app.conversationRepository.createGroupConversation(name, ids);
  }

  /** Has the chat on the screen from now on. */
  async opens(chat: string) {
    await this.messages.open(chat);
  }

  closes(chat: string) {
    this.messages.close(chat);
  }

  sends(chat: string, body: string): Promise<MessageRecord> {
    return this.messages.send(chat, { t: 'text', body });
  }

  /** Waits until these are the texts in the open chat, from top to bottom; deleted ones have none. */
  async sees(chat: string, ...texts: (string | undefined)[]) {
    const shown = () => this.messages.chats[chat]?.messages.map(({ content }) => content);
    await expect.poll(shown, { message: `${this.name} sees` }).toEqual(texts);
  }

  /** Waits until the chat looks like this in the list of chats. */
  async seesInList(chat: string, row: object) {
    const shown = () => this.chats.conversations.find(({ id }) => id === chat);
    await expect.poll(shown, { message: `${this.name} sees` }).toMatchObject(row);
  }

  /** Waits until the call on the screen looks like this. */
  async seesCall(call: object) {
    await expect
      .poll(() => this.call, { message: `${this.name} sees`, interval: 20 })
      .toMatchObject(call);
  }

  /** Waits until the own messages in the open chat have these ticks. */
  async seesTicks(chat: string, ...ticks: MessageStatus[]) {
    const { statusFor } = this.phone.app.messageRepository;
    const shown = () => {
      const { messages = [], conversation } = this.messages.chats[chat] ?? {};
      const marks = conversation?.marksAtLeaving ?? conversation?.members ?? [];
      return messages
        .filter(({ isOwn, messageType }) => isOwn && messageType !== 'system')
        .map((message) => statusFor(message, marks, this.id));
    };
    await expect.poll(shown, { message: `${this.name} sees` }).toEqual(ticks);
  }
}
