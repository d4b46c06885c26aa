import { currentSession } from '@/core/auth/session';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';

/** What the profile of this person says, to those who may see it. */
export async function findPerson(id: string): Promise<UserSummary | null> {
  const session = currentSession();
  if (session && !session.isDemo) return conversationRepository.getProfile(id);
  return DEMO_CONTACTS.find((contact) => contact.id === id) ?? null;
}
