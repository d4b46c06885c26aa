import { describe } from 'vitest';
import type { Meet } from './cast';
import { channelScenarios } from './channelScenarios';
import { messageScenarios } from './messageScenarios';
import { moderationScenarios } from './moderationScenarios';
import { roleScenarios } from './roleScenarios';
import { spaceScenarios } from './spaceScenarios';
import { voiceScenarios } from './voiceScenarios';

/** What every backend of spaces has to do: each operation, by somebody who may and somebody who may not. */
export function allScenarios(meet: Meet): void {
  describe('spaces and invites', () => spaceScenarios(meet));
  describe('channels', () => channelScenarios(meet));
  describe('roles', () => roleScenarios(meet));
  describe('messages', () => messageScenarios(meet));
  describe('moderation', () => moderationScenarios(meet));
  describe('voice', () => voiceScenarios(meet));
}
