import { randomUUID } from 'node:crypto';
import { Device } from './device.ts';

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
  return somebody;
}

export class Person {
  readonly name: string;
  readonly username: string;
  readonly email: string;
  readonly password = 'correct horse 7';
  readonly phone = new Device();

  constructor(name: string) {
    this.name = name;
    // All test files share one backend.
    this.username = `${name}_${randomUUID().slice(0, 8)}`;
    this.email = `${this.username}@test.invalid`;
  }

  get account() {
    return this.phone.app.useAuthStore.getState();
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

  /** Gives the id of the direct chat with somebody. */
  async startsChat(other: Person): Promise<string> {
    const { data } = await this.phone.app.supabase
      .rpc('create_direct_conversation', { p_other_user_id: other.id })
      .throwOnError();
    return data;
  }

  /** Another device of the same account. */
  async addsDevice(): Promise<Device> {
    const device = new Device();
    const { success, error } = await device.app.useAuthStore
      .getState()
      .login(this.email, this.password);
    if (!success) throw new Error(`${this.name} could not sign in: ${error}`);
    return device;
  }
}
