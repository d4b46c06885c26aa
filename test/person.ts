import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import type { MessageRecord, MessageStatus } from '@/core/storage/messageRecord';
import { type App, Device } from './device.ts';

/** Returns somebody with a new account, signed in on a phone. */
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

/** Returns new people who have the app open and get live updates. */
export async function people<Names extends string[]>(
  ...names: Names
): Promise<{ [Name in keyof Names]: Person }> {
  const everybody = await Promise.all(names.map(person));
  for (const somebody of everybody) somebody.startsApp();
  return everybody as { [Name in keyof Names]: Person };
}

/** Waits until others can write to the device. A sign-in waits for that only a few seconds. */
function isReachable({ requireSession, sessionService }: App): Promise<void> {
  const { userId, deviceId } = requireSession();
  // The service is starting already, and returns the same promise.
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

  /** The state of the chat list. */
  get chats() {
    return this.phone.app.useChatsStore.getState();
  }

  /** The state of the opened chats. */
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

  /** Ends the app on the phone at any point, and starts it again with the phone's stored data. */
  async restarts() {
    this.phone.start();
    await this.account.initialize();
  }

  /** Signs in to the same account on another device. */
  async addsDevice(): Promise<Device> {
    const device = new Device();
    const { success, error } = await device.app.useAuthStore
      .getState()
      .login(this.email, this.password);
    if (!success) throw new Error(`${this.name} could not sign in: ${error}`);
    await isReachable(device.app);
    return device;
  }

  /** Returns the same person, who now uses another device. */
  async takesTablet(): Promise<Person> {
    const same = new Person(this.name, await this.addsDevice(), this.username);
    same.startsApp();
    return same;
  }

  /** Starts the services that the app starts after a sign-in. */
  startsApp() {
    const { requireSession, startAccountServices } = this.phone.app;
    const { userId, deviceId } = requireSession();
    startAccountServices(userId, deviceId, (screen) => this.opened.push(screen));
  }

  /** Returns the id of the direct chat with another person. */
  startsChat(other: { id: string }): Promise<string> {
    return this.phone.app.conversationRepository.createDirectConversation(other.id);
  }

  startsGroup(name: string, ...others: { id: string }[]): Promise<string> {
    const ids = others.map(({ id }) => id);
    return this.phone.app.conversationRepository.createGroupConversation(name, ids);
  }

  /** Opens the chat, which then stays on the screen. */
  async opens(chat: string) {
    await this.messages.open(chat);
  }

  closes(chat: string) {
    this.messages.close(chat);
  }

  sends(chat: string, body: string): Promise<MessageRecord> {
    return this.messages.send(chat, { t: 'text', body });
  }

  /** Waits until the open chat shows these texts, top to bottom. Deleted messages have none. */
  async sees(chat: string, ...texts: (string | undefined)[]) {
    const shown = () => this.messages.chats[chat]?.messages.map(({ content }) => content);
    await expect.poll(shown, { message: `${this.name} sees` }).toEqual(texts);
  }

  /** Waits until the chat's row in the list of chats has these values. */
  async seesInList(chat: string, row: object) {
    const shown = () => this.chats.conversations.find(({ id }) => id === chat);
    await expect.poll(shown, { message: `${this.name} sees` }).toMatchObject(row);
  }

  /** Waits until the call on the screen has these values. */
  async seesCall(call: object) {
    await expect
      .poll(() => this.call, { message: `${this.name} sees`, interval: 20 })
      .toMatchObject(call);
  }

  /** Waits until the person's own messages in the open chat have these ticks. */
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
