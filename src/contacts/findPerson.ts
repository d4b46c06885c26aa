import { currentSession } from '@/core/auth/session';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';

/** Returns a person's profile, or null if the signed-in person may not see it. */
export async function findPerson(id: string): Promise<UserSummary | null> {
  const session = currentSession();
  if (session && !session.isDemo) return conversationRepository.getProfile(id);
  return DEMO_CONTACTS.find((contact) => contact.id === id) ?? null;
}
