/*
 * Registers tests that state what a spaces backend must do for kicks, timeouts, bans, the audit
 * log and the Guardian rules that block messages. Each test takes a cast from `community`,
 * prepares content or memberships, lets a moderator or the owner act, and then checks what the
 * affected person can still do and what others see. Preparation comes first for a reason: a
 * thread, invite or rule must exist before the tests can show that an action changes it or leaves
 * it alone. `ruleOf` builds the rules, and `cannot` builds the refusal shared by kick, timeout and
 * ban.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { isThread } from '../../model/channel';
import type { GuardianRule } from '../../model/guardian';
import {
  community,
  ENDLESS,
  expectRefusals,
  inAnHour,
  type Meet,
  orNothing,
  spaceOf,
} from './cast';

/**
 * One text covers both reasons, a missing permission and too low a rank, so a test that expects it
 * cannot tell which of the two applied.
 */
const cannot = (verb: string) =>
  `You can't ${verb} this member (missing permission or they have an equal/higher role).`;
const TIMED_OUT = 'You are timed out and can’t send messages right now.';

/**
 * The fields come last and override the defaults: an enabled keyword rule without keywords or
 * exempt roles. The id is made here and not by the backend, so a test can save the same rule again
 * or delete it by that id.
 */
const ruleOf = (spaceId: string, name: string, fields: Partial<GuardianRule>): GuardianRule => ({
  id: randomUUID(),
  spaceId,
  name,
  kind: 'keyword',
  keywords: [],
  enabled: true,
  exemptRoleIds: [],
  ...fields,
});

export function moderationScenarios(meet: Meet): void {
  test('moderating needs the permission, and a higher rank than the other person', async () => {
    const { owner, mod, member, stranger, spaceId, code, role } = await community(meet);
    const rule = ruleOf(spaceId, 'Words', { keywords: ['spam'] });
    await owner.does.saveGuardianRule(rule);
    // The ban gives `unbanMember` a real target and, like the rule saved before it, gives the
    // lists below something to return. The stranger then joins and takes the part of the plain
    // member.
    await owner.does.banMember(spaceId, member.id, {});
    await stranger.does.acceptInvite(code);
    const plain = stranger;
    await expectRefusals([
      [() => plain.does.kickMember(spaceId, mod.id), cannot('kick')],
      [() => plain.does.timeoutMember(spaceId, mod.id, inAnHour()), cannot('timeout')],
      [() => mod.does.banMember(spaceId, plain.id, {}), cannot('ban')],
      [() => mod.does.kickMember(spaceId, owner.id), cannot('kick')],
      [() => owner.does.kickMember(spaceId, owner.id), cannot('kick')],
      [() => mod.does.unbanMember(spaceId, member.id), 'You need the Ban Members permission.'],
      [() => mod.does.saveGuardianRule(rule), 'You need the Manage Space permission.'],
      [
        () => mod.does.deleteGuardianRule(spaceId, rule.id),
        'You need the Manage Space permission.',
      ],
    ]);
    // The owner's lists must have entries, because otherwise an empty result for the plain member
    // would prove nothing. The name of the method is passed as the message, so a failure shows
    // which list was wrong.
    for (const read of ['listBans', 'listAuditLog', 'listGuardianRules'] as const) {
      expect(await owner.does[read](spaceId), read).not.toEqual([]);
      expect(await orNothing<unknown>(plain.does[read](spaceId)), read).toEqual([]);
    }
    // Both now have the same role. An equal rank is not enough, so a kick by the moderator is
    // refused.
    await owner.does.setMemberRoles(spaceId, plain.id, [role('Moderator').id]);
    await expectRefusals([[() => mod.does.kickMember(spaceId, plain.id), cannot('kick')]]);
  });

  test('a member with a timeout can only read, until a moderator ends it', async () => {
    const { owner, mod, member, spaceId, general, channel } = await community(meet);
    const { id } = await member.says(general, 'hello');
    // The 👍 must exist before the timeout. Adding to an existing emoji normally needs no
    // permission to react, so the refusal below can be put down to the timeout.
    await owner.does.toggleReaction(id, general, '👍');
    const thread = await member.does.createThread({ parentChannelId: general, name: 'Mine' });
    await mod.does.timeoutMember(spaceId, member.id, inAnHour(), 'Too loud');
    await mod
      .sees(spaceId, ({ members }) => members.filter(({ timedOutUntil }) => timedOutUntil))
      .toMatchObject([{ userId: member.id }]);
    // Writing, editing and renaming name the timeout as the reason. Reacting, starting a thread
    // and joining a voice channel are refused as if the permission were missing.
    await expectRefusals([
      [() => member.says(general, 'but'), TIMED_OUT],
      [() => member.does.editMessage(id, general, 'but'), TIMED_OUT],
      [() => member.does.updateChannel(thread.id, { name: 'but' }), TIMED_OUT],
      [
        () => member.does.toggleReaction(id, general, '👍'),
        'You need the Add Reactions permission in #general.',
      ],
      [
        () => member.does.createThread({ parentChannelId: general, name: 'But' }),
        'You can’t create threads here.',
      ],
      [
        () => member.does.joinVoice(channel('Hangout').id),
        'You don’t have permission to connect to this channel.',
      ],
    ]);
    expect(await member.reads(general)).toEqual(['hello']);

    // Passing null instead of a time ends the timeout at once.
    await mod.does.timeoutMember(spaceId, member.id, null);
    await member.says(general, 'sorry');
    // The log lists the newest entry first, so the end of the timeout comes before its start. Both
    // are recorded as separate entries, and the reason stays with the first action.
    expect((await mod.does.listAuditLog(spaceId)).slice(0, 2)).toMatchObject([
      { action: 'MEMBER_TIMEOUT', summary: 'removed timeout from Chand' },
      { actorId: mod.id, summary: 'timed out Chand', targetId: member.id, reason: 'Too loud' },
    ]);
  });

  test('a kicked member is removed from the space and its voice channel, and can be invited again', async () => {
    const { mod, member, spaceId, general, code, channel } = await community(meet);
    const { id } = await member.says(general, 'hello');
    await member.does.joinVoice(channel('Hangout').id);
    await mod.starts();
    await mod.does.kickMember(spaceId, member.id);
    // Three members become two, and the voice state goes together with the member. Without that, a
    // person who is gone would still be shown in the voice channel.
    await mod
      .sees(spaceId, ({ members, voiceStates }) => [members.length, voiceStates.length])
      .toEqual([2, 0]);
    expect(await member.reads(general)).toEqual([]);
    // Being the author is not enough to edit: access to the channel is needed too.
    await expectRefusals([
      [
        () => member.does.editMessage(id, general, 'revenge'),
        'You do not have access to this channel.',
      ],
    ]);

    await member.does.acceptInvite(code);
    // A kick leaves messages in place, so the member finds the old one after joining again.
    expect(await member.reads(general)).toEqual(['hello']);
  });

  test('a ban deletes the person’s invites, and purging also deletes their posts and threads in which nobody else wrote', async () => {
    const { owner, mod, member, stranger, spaceId, general, channel, role } = await community(meet);
    await owner.does.setMemberRoles(spaceId, member.id, [role('Moderator').id]);
    const parentChannelId = channel('help-forum').id;
    const post = (name: string) =>
      member.does.createThread({ parentChannelId, name, content: 'Where?' });
    const answered = await post('Answered');
    await post('Cheap');
    // The moderator's answer is what later saves this post. "Cheap" and the thread "Spam" have no
    // messages from anybody else.
    await mod.says(answered.id, 'Here.');
    const { id: starterId } = await owner.says(general, 'Any plans?');
    await member.does.createThread({
      parentChannelId: general,
      fromMessageId: starterId,
      name: 'Spam',
    });
    const { code } = await member.does.createInvite(spaceId, ENDLESS);
    await owner.does.kickMember(spaceId, member.id);
    // A kick leaves the invite usable. This check makes the difference visible, since the ban that
    // follows has to remove it.
    expect(await stranger.does.previewInvite(code)).toMatchObject({ code });

    // The person has already been kicked, so a ban must work on somebody who is no longer a
    // member. The 3600 seconds reach back one hour and cover everything written in this test.
    await owner.does.banMember(spaceId, member.id, { purgeSeconds: 3600 });
    expect(await stranger.does.previewInvite(code)).toBeNull();
    const { channels } = await owner.does.getSnapshot(spaceId);
    const threads = channels.filter(({ type }) => isThread(type));
    expect(threads.map(({ name }) => name)).toEqual(['Answered']);
    const messages = await owner.does.fetchMessages(general, null);
    // The thread was started from the owner's message. The purge removes the thread but must keep
    // that message and clear its link.
    expect(messages.find(({ id }) => id === starterId)).toMatchObject({ threadId: null });
  });

  test('a banned person cannot join until the ban is lifted, and their recent messages can be deleted', async () => {
    const { owner, mod, member, spaceId, general, code } = await community(meet);
    // Makes joining without an invite possible, so the later refusal of `joinDiscoverable` comes
    // from the ban and not from a closed space.
    await owner.does.updateSpace(spaceId, { isDiscoverable: true });
    const thread = await member.does.createThread({
      parentChannelId: general,
      name: 'Offers',
      content: 'buy',
    });
    const spam = await member.says(general, 'buy now');
    await mod.says(general, 'stop it');
    // Loaded while the message still exists, so the check below sees it vanish from the store.
    await owner.store.loadMessages(general);
    await member.does.leaveSpace(spaceId);
    await owner.does.banMember(spaceId, member.id, { reason: 'Spam', purgeSeconds: 3600 });
    // This ban has no `purgeSeconds`, so the moderator's message stays while the other person's
    // messages disappear, including the one in the thread.
    await owner.does.banMember(spaceId, mod.id, {});

    await owner.seesMessage(spam).toBeUndefined();
    expect([await owner.reads(general), await owner.reads(thread.id)]).toEqual([['stop it'], []]);
    expect(await owner.does.listBans(spaceId)).toContainEqual(
      expect.objectContaining({ userId: member.id, reason: 'Spam', bannedBy: owner.id }),
    );
    await expectRefusals([
      [() => member.does.acceptInvite(code), 'You are banned from this Space.'],
      [() => member.does.joinDiscoverable(spaceId), 'You are banned from this Space.'],
    ]);
    // The refused join must not count as a use of the invite, which therefore stays at 2.
    expect(await owner.does.listInvites(spaceId)).toMatchObject([{ uses: 2 }]);

    await owner.does.unbanMember(spaceId, member.id);
    await member.does.acceptInvite(code);
    // Lifting one ban leaves the other in place.
    expect(await owner.does.listBans(spaceId)).toMatchObject([{ userId: mod.id }]);
  });

  test('Guardian refuses messages and edits that break a rule, and the audit log shows it', async () => {
    const { owner, mod, member, spaceId, general, role } = await community(meet);
    const words = ruleOf(spaceId, 'Words', {
      keywords: ['', 'SPAM'],
      exemptRoleIds: [role('Moderator').id],
    });
    // The rules are saved one after the other, with "Words" first. The disabled "Off" contains the
    // keyword "hello", so the next message would be blocked if that flag were ignored.
    for (const rule of [
      words,
      ruleOf(spaceId, 'Links', { kind: 'links' }),
      ruleOf(spaceId, 'Pings', { kind: 'mention_spam', mentionLimit: 1 }),
      ruleOf(spaceId, 'Off', { keywords: ['hello'], enabled: false }),
    ])
      await owner.does.saveGuardianRule(rule);
    // Two mentions of the same person count as one, which is within the limit of 1. Mentioning two
    // different people further down exceeds it.
    const { id } = await member.says(general, `hello <@${mod.id}> <@${mod.id}>`);
    // The moderator's role is exempt from "Words", but just from that rule: the link below is
    // still blocked. The owner is listed in no exemption, yet passes both rules with one message.
    await mod.says(general, 'no spam, please');
    await owner.says(general, 'spam https://halu.test');

    const thread = { parentChannelId: general, name: 'Aside' };
    const blocked = (name: string) => `🛡️ Blocked by Guardian: “${name}”.`;
    // Keywords match inside longer words and regardless of case, as "antispam" and "Spammer" show,
    // and so does the scheme of a link. The message that breaks both "Words" and "Links" is
    // reported under "Words".
    await expectRefusals([
      [() => mod.says(general, 'see HTTPS://halu.test'), blocked('Links')],
      [() => member.says(general, `<@${mod.id}> <@${owner.id}>`), blocked('Pings')],
      [() => member.does.editMessage(id, general, 'antispam'), blocked('Words')],
      [() => member.says(general, 'Spammer http://halu.test'), blocked('Words')],
      [() => member.does.createThread({ ...thread, content: 'spam' }), blocked('Words')],
    ]);
    const { channels } = await owner.does.getSnapshot(spaceId);
    // The block must happen before the thread is kept, or an empty thread would be left behind.
    expect(channels.map(({ name }) => name)).not.toContain(thread.name);
    const [latest] = await owner.does.listAuditLog(spaceId);
    // The last blocked attempt was the first message of a thread that was not created. It is
    // therefore logged under the parent channel, with its author as the actor.
    expect(latest).toMatchObject({
      action: 'GUARDIAN_BLOCK',
      actorId: member.id,
      summary: 'Guardian blocked a message in #general (rule: Words)',
    });

    // The same id replaces the rule instead of adding a second one, so "spam" is accepted at once.
    // The word "scam" passes after the rule has been deleted.
    await owner.does.saveGuardianRule({ ...words, keywords: ['scam'] });
    await member.says(general, 'spam');
    await owner.does.deleteGuardianRule(spaceId, words.id);
    await member.says(general, 'scam');
  });

  test('the owner of another space cannot change or delete a rule by its id', async () => {
    const { owner, stranger, spaceId } = await community(meet);
    const rule = ruleOf(spaceId, 'Words', { keywords: ['spam'] });
    await owner.does.saveGuardianRule(rule);
    // The stranger needs a space of their own, where managing rules is allowed. A backend that
    // checked just the given space, and not the one the rule belongs to, would let both requests
    // through.
    const own = await spaceOf(stranger, 'blank');
    // A backend may refuse these requests or ignore them.
    await Promise.allSettled([stranger.does.saveGuardianRule({ ...rule, spaceId: own.spaceId })]);
    await Promise.allSettled([stranger.does.deleteGuardianRule(own.spaceId, rule.id)]);
    // The list must hold exactly this rule with all its fields, including its space. A rule that
    // was moved, changed or deleted would fail here.
    expect(await owner.does.listGuardianRules(spaceId)).toMatchObject([rule]);
  });
}
