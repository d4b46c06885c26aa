/*
 * Lists the screens that a tour visits, as plain data for the browser, the phone and the demo
 * alike. stopsByRoute puts the ids of the prepared content into addresses, and gives each stop the
 * steps to take and the words to wait for. Those words are text keys or repeat what the made-up
 * people wrote, so a change to the prepared content must be followed here. Two helpers build most
 * stops: one for screens that need no steps and are also visited in the demo, and one for what
 * appears after some steps.
 */
import type { Ids } from './livedIn.ts';

/**
 * The key of a text, which is then found in every language, or words that a person wrote.
 * Placeholders in the text match anything.
 */
export type Words = string;

/**
 * A bare key or pattern is a press, and the objects are a long press and typing into a field. In
 * the browser, a long press is a right click. A pattern helps where plain words would fit too
 * much, because the browser looks for a match anywhere in a label.
 */
export type Step = Words | RegExp | { holds: Words } | { fillsIn: Words; with: string };

/**
 * A screen to check: its address, the steps to take there, and the text that must then be visible.
 */
export interface Stop {
  at: string;
  /**
   * Taken in order, each on what the one before has opened. The form for a poll, for example,
   * needs the attachment menu first: 'thread.attach', then 'attach.poll'.
   */
  steps?: Step[];
  /**
   * Choose words that are not visible before the last step, or the stop would pass even if that
   * step did nothing. The search in a Space types "ridge" but waits for "is windy", which the
   * typed text does not contain.
   */
  sees: Words;
  /**
   * Text that the demo shows at this address without any steps. Stops without it are skipped there.
   */
  demo?: Words;
  /** Ends something that would otherwise continue during the next stop, such as a call. */
  ends?: { presses: Words; sees: Words };
  /**
   * Limits a stop to the situation in which its screen can be seen. The settings panes and the key
   * bindings are for wide windows, while the screens for logging in and signing up need a visitor
   * who is signed out.
   */
  only?: 'narrow' | 'wide' | 'signedOut';
  /** What another device has to do for this stop. */
  needs?: 'call' | 'linkCode' | 'transferCode';
}

/** Stops by name, for each file in `src/routes`. */
export function stopsByRoute(ids: Ids): Record<string, Record<string, Stop>> {
  // The demo passes filler ids for some content, such as the second chat here. This works as long
  // as stops with such an id either have no demo words, and are skipped, or name the words that
  // the demo shows instead.
  const [chat, cards] = [`chat/${ids.chat}`, `chat/${ids.cards}`];
  const [group, channel] = [`group/${ids.group}`, `channels/${ids.channel}`];
  const community = `communities/${ids.community}`;
  const space = `space/${ids.space}`;
  const [text, settings] = [`${space}/${ids.text}`, `${space}/settings`];
  const voice = `${space}/${ids.voice}`;
  const channelSettings = `${space}/channel-settings/${ids.text}`;
  // Fits "Mountain club" alone, or followed by a comma and a number, such as "Mountain club, 3".
  // It does not fit a longer label that begins with the name, such as "Mountain club settings",
  // which the plain words would also find.
  const inRail = /^Mountain club($|, \d)/;
  // The way to the editor of a role. The stops for its tabs spread these steps and add one more,
  // so a change to the way there is made only here.
  const role = ['spaces.set.roles', 'spaces.set.editRole'];
  // Opens one section of a Space's settings: with the key "roles", it presses 'spaces.set.roles'
  // and waits for "Verified". The second argument is used as it is, because some sections are
  // recognised by their content, such as the reason for a ban, and not by a key.
  const section = (key: string, sees: Words) => after(settings, [`spaces.set.${key}`], sees);
  // Unlike in section, both arguments are completed to keys: "account" and "haluAccount" become a
  // press on 'spaces.pref.nav.account' and a wait for 'spaces.pref.haluAccount'. Words that a
  // person wrote can therefore not be passed here.
  const preferences = (key: string, sees: Words) =>
    after('space/preferences', [`spaces.pref.nav.${key}`], `spaces.pref.${sees}`);
  // Adds the limit to wide windows to a stop that has no demo words, so the panes are left out on
  // narrow screens and in the demo.
  const pane = (key: string, sees: Words): Stop => ({
    ...after('settings', [`settings.sections.${key}`], sees),
    only: 'wide',
  });

  // The outer keys name route files and the inner keys name stops. The names of stops are also
  // used elsewhere: the Hindi tour leaves out the English check for 'space-audit', 'bots',
  // 'space-discover' and 'space-invite', so renaming one of these means changing that list too. A
  // stop can start on another screen than the one it is filed under. For example, 'approve' opens
  // the scanner at "qr/scan", because the screen for approving a device asks for a scan first when
  // it is opened directly, as 'approve-unscanned' checks.
  return {
    '(auth)/login': { login: { at: 'login', sees: 'auth.tryDemo', only: 'signedOut' } },
    '(auth)/signup': { signup: { at: 'signup', sees: 'auth.confirmPassword', only: 'signedOut' } },
    '(auth)/qr-login': { 'qr-login': { at: 'qr-login', sees: 'common.qrCode', only: 'signedOut' } },
    'auth-callback': { 'auth-callback': shows('auth-callback', 'Hikers', 'Team Banyan') },
    index: { index: shows('', 'Hikers', 'Team Banyan') },
    splash: { splash: shows('splash', 'brand.loading') },

    '(tabs)/chats': {
      chats: shows('chats', 'Who has the map?', 'Team Banyan'),
      'chats-menu': after('chats', [{ holds: 'Hikers' }], 'chats.archive'),
      'chats-search': after('chats', [{ fillsIn: 'chats.search', with: 'water' }], 'Bring water'),
    },
    'chat/[id]': {
      chat: shows(chat, 'From the top', 'Each one is locked'),
      'chat-beginning': { at: `${chat}?messageId=${ids.firstMessage}`, sees: 'Shall we walk up' },
      'chat-options': after(chat, ['thread.options'], 'thread.clear'),
      'chat-message': after(chat, [{ holds: 'From the top' }], 'thread.deleteForMe'),
      'chat-forward': after(chat, [{ holds: 'From the top' }, 'thread.forward'], 'forward.search'),
      'chat-attach': after(chat, ['thread.attach'], 'attach.audio'),
      'chat-poll': after(chat, ['thread.attach', 'attach.poll'], 'attach.question'),
      'chat-event': after(chat, ['thread.attach', 'attach.event'], 'attach.eventName'),
      'chat-contact': after(chat, ['thread.attach', 'attach.contact'], 'attach.phone'),
      'chat-emoji': after(chat, ['stickers.extras'], 'stickers.searchEmoji'),
      'chat-stickers': after(chat, ['stickers.extras', 'stickers.stickers'], 'stickers.mine'),
      'chat-pay': after(chat, ['stickers.extras', 'stickers.pay'], 'payments.amount'),
      'chat-cards': { at: cards, sees: 'Dinner' },
      'chat-group': shows(`chat/${ids.group}`, 'groups.event.created.you', 'Team Banyan'),
      'chat-bot': { at: `chat/${ids.botChat}`, sees: 'bots.botAccount' },
    },
    archived: { archived: shows('archived', 'See you next year', 'archived.emptyTitle') },
    starred: { starred: shows('starred', 'Yes, at seven', 'starred.emptyTitle') },
    'media-viewer': {
      'media-viewer': after(chat, ['thread.openPhoto'], 'media.toggleControls'),
      'media-viewer-empty': shows('media-viewer', 'media.nothing'),
    },

    'new-group': { 'new-group': shows('new-group', 'Chitra', 'Tara Bose') },
    'group/[id]': {
      group: shows(group, 'Every Sunday, rain or shine', 'groups.demo'),
      'group-link': after(group, ['groups.createLink'], 'groups.expiresAfter'),
    },
    'group/add/[id]': { 'group-add': shows(`group/add/${ids.group}`, 'Dev', 'groups.demo') },
    'join/[token]': { join: shows(`join/${ids.groupInvite}`, 'Cooks', 'join.demo') },
    'channels/index': { channels: shows('channels', 'Trail news', 'channels.demo') },
    'channels/new': { 'channel-new': shows('channels/new', 'channels.handle', 'channels.demo') },
    'channels/[id]': {
      channel: shows(channel, 'The north path is open again', 'channels.demo'),
      'channel-options': after(channel, ['channels.options'], 'channels.edit'),
    },
    'communities/index': { communities: shows('communities', 'Hill people', 'communities.demo') },
    'communities/new': {
      'community-new': shows('communities/new', 'communities.newNote', 'communities.demo'),
    },
    'communities/[id]': {
      community: shows(community, 'Hikers', 'communities.demo'),
      'community-options': after(community, ['communities.options'], 'communities.invite'),
    },

    '(tabs)/calls': { calls: shows('calls', 'calls.missedVoice', 'calls.empty') },
    'call/[id]': {
      call: { at: 'calls', needs: 'call', sees: 'call.accept' },
      'call-video': {
        ...after(chat, ['thread.videoCall'], 'call.cameraOff'),
        ends: { presses: 'call.end', sees: 'thread.attach' },
      },
      'call-gone': shows('call/none', 'tabs.contacts'),
    },

    'stories/index': { stories: shows('stories', 'Bela', 'stories.demo') },
    'stories/new': { 'story-new': shows('stories/new', 'stories.photoVideo', 'stories.demo') },
    'stories/privacy': { 'story-privacy': shows('stories/privacy', 'stories.whoCanSee') },
    'stories/[userId]': {
      story: shows(`stories/${ids.friend}`, 'What a morning', 'stories.demo'),
      'story-own': { at: `stories/${ids.me}`, sees: 'Off to the hills' },
    },

    '(tabs)/contacts': { contacts: shows('contacts', 'Chitra', 'Tara Bose') },
    'profile/[id]': { profile: shows(`profile/${ids.friend}`, 'Bela', 'Meera Iyer') },
    'verify-safety-number': {
      'safety-number': shows(
        `verify-safety-number?userId=${ids.friend}`,
        'verify.states.unverified',
        'verify.title',
      ),
    },
    'u/[username]': { 'user-link': shows(`u/${ids.friendName}`, 'Bela', 'ulink.demo') },
    'qr/index': { qr: shows('qr', 'qr.scanHint', 'qr.demo') },
    'qr/scan': { scan: shows('qr/scan', 'scan.paste') },
    'discovery/index': { discovery: shows('discovery', 'discovery.headline', 'discovery.demo') },
    'discovery/settings': {
      'find-me': shows('discovery/settings', 'discovery.byEmail', 'discovery.settingsDemo'),
    },

    'payments/index': { payments: shows('payments', 'Dinner', 'payments.noneTitle') },
    'bots/index': {
      bots: shows('bots', 'Forecast', 'bots.demo'),
      'bots-mine': after('bots', ['bots.mine'], 'bots.newToken'),
    },
    'bots/new': { 'bot-new': shows('bots/new', 'bots.usernameLabel', 'bots.demo') },

    '(tabs)/settings': {
      settings: shows('settings', 'Asha', 'settings.demoAccount'),
      'settings-profile': after('settings', ['settings.editProfile'], 'settings.profile.about'),
      'settings-language': after('settings', ['settings.language'], 'settings.languageSystem'),
      'settings-pane-privacy': pane('privacy', 'settings.readReceipts'),
      'settings-pane-security': pane('security', 'settings.howProtected'),
      'settings-pane-spaces': pane('spaces', 'settings.openSpaces'),
      'settings-pane-extras': pane('extras', 'settings.bots'),
      'settings-pane-storage': pane('storage', 'settings.erase'),
    },
    'settings/privacy': { privacy: shows('settings/privacy', 'phrase.Read receipts') },
    'settings/themes': { themes: shows('settings/themes', 'themes.accent') },
    'settings/updates': { updates: shows('settings/updates', 'updates.installed') },
    'settings/devices': {
      'linked-devices': shows(
        'settings/devices',
        'phrase.Log out all other devices',
        'phrase.Linked devices need a real account.',
      ),
    },
    'devices/index': { devices: shows('devices', 'devices.linkTitle', 'devices.demo') },
    'devices/approve': {
      approve: { at: 'qr/scan', needs: 'linkCode', sees: 'approve.link' },
      'approve-unscanned': shows('devices/approve', 'approve.scanFirst'),
    },
    'devices/send-transfer': {
      'send-transfer': { at: 'qr/scan', needs: 'transferCode', sees: 'transfer.sendTitle' },
      'send-transfer-unscanned': shows('devices/send-transfer', 'transfer.scanFirst'),
    },
    'devices/receive-transfer': {
      'receive-transfer': shows('devices/receive-transfer', 'common.qrCode', 'transfer.demo'),
    },
    'backup/index': {
      backup: shows('backup', 'phrase.Halu cloud', 'phrase.Backups need a real account.'),
    },
    'backup/restore': {
      restore: shows(
        'backup/restore',
        'phrase.Backup from {{when}}',
        'phrase.There is no backup for this account.',
      ),
    },

    '(tabs)/spaces': {
      spaces: { ...after('spaces', [inRail], 'help-forum'), demo: 'spaces.rail.discover' },
      'spaces-menu': after('spaces', [inRail, 'spaces.side.menu'], 'spaces.menu.settings'),
      'spaces-invite': after('spaces', [inRail, 'spaces.side.invite'], 'spaces.ui.copy'),
      'spaces-new-channel': after(
        'spaces',
        [inRail, 'spaces.side.createIn'],
        'spaces.ui.channelType',
      ),
      'spaces-notifications': after(
        'spaces',
        [inRail, 'spaces.side.menu', 'spaces.menu.notifications'],
        'spaces.ui.notifyAbout',
      ),
      'spaces-profile': after('spaces', [inRail, 'spaces.profile.open'], 'spaces.profile.edit'),
      'spaces-chats': after('spaces', ['spaces.rail.home'], 'spaces.dm.search'),
    },
    'space/[spaceId]/[channelId]': {
      'space-text': shows(text, 'The ridge is windy', 'Threads keep this place so tidy.'),
      'space-message': after(text, [{ holds: 'The ridge is windy' }], 'spaces.msg.copy'),
      'space-pins': after(text, ['spaces.chan.pins'], 'spaces.chan.pinnedIn'),
      'space-thread': after(text, ['spaces.msg.openThread'], 'Rope'),
      'space-members': after(text, ['spaces.chan.members'], 'spaces.chan.closeMembers'),
      'space-member': after(text, ['spaces.chan.members', 'Chitra'], 'spaces.member.nickname'),
      'space-forum': shows(`${space}/${ids.forum}`, 'Mine leak', 'A monthly show and tell?'),
      'space-post': after(`${space}/${ids.forum}`, ['spaces.forum.newPost'], 'spaces.forum.title'),
      'space-voice': shows(voice, 'Chitra', 'Kabir'),
      'space-in-voice': {
        ...after(voice, ['spaces.ui.joinVoice'], 'spaces.voice.deafen'),
        ends: { presses: 'spaces.voice.disconnect', sees: 'spaces.ui.joinVoice' },
      },
      'space-stage': shows(`${space}/${ids.stage}`, 'Winter plans', 'Ask us anything'),
    },
    'space/[spaceId]/files': {
      'space-files': shows(`${space}/files`, 'Summit.png', 'spaces.files.search'),
    },
    'space/[spaceId]/search': {
      'space-search': {
        at: `${space}/search`,
        steps: [{ fillsIn: 'spaces.header.searchMessages', with: 'ridge' }],
        sees: 'is windy',
        demo: 'spaces.header.searchMessages',
      },
    },
    'space/[spaceId]/settings': {
      'space-settings': shows(settings, 'Mountain club', 'Halu Community'),
      'space-overview': section('overview', 'spaces.set.systemChannel'),
      'space-roles': section('roles', 'Verified'),
      'space-role': after(settings, role, 'spaces.set.roleColor'),
      'space-role-permissions': after(
        settings,
        [...role, 'spaces.set.tab.permissions'],
        'spaces.perm.search',
      ),
      'space-role-preview': after(settings, [...role, 'spaces.set.tab.preview'], 'help-forum'),
      'space-settings-members': section('members', 'Chitra'),
      'space-invites': section('invites', 'spaces.set.revokeInvite'),
      'space-guardian': section('guardian', 'spaces.set.removeRule'),
      'space-bans': section('bans', 'Sold boots'),
      'space-audit': section('audit', 'Sold boots'),
      'space-delete': section('delete', 'spaces.set.deleteNamed'),
    },
    'space/[spaceId]/channel-settings/[channelId]': {
      'space-channel-settings': shows(channelSettings, 'spaces.chset.slowmode'),
      'space-channel-permissions': after(
        channelSettings,
        ['spaces.chset.permissions'],
        'spaces.perm.inherit',
      ),
    },
    'space/create': {
      'space-create': shows('space/create', 'spaces.tpl.gaming'),
      'space-create-mode': after('space/create', ['spaces.tpl.gaming'], 'spaces.create.whoTitle'),
    },
    'space/discover': { 'space-discover': shows('space/discover', 'spaces.discover.heroTitle') },
    's/[code]': {
      'space-invite': shows(`s/${ids.spaceInvite}`, 'Book circle', 'spaces.discover.inviteTitle'),
    },
    'space/preferences': {
      'space-preferences': shows('space/preferences', 'spaces.pref.allHalu'),
      'space-pref-account': preferences('account', 'haluAccount'),
      'space-pref-privacy': preferences('privacy', 'sendTyping'),
      'space-pref-notifications': preferences('notifications', 'suppressRoles'),
      'space-pref-appearance': preferences('appearance', 'timeFormat'),
      'space-pref-accessibility': preferences('accessibility', 'revealSpoilers'),
      'space-pref-voice': preferences('voice', 'joinMuted'),
      'space-pref-text': preferences('text', 'emoticons'),
      'space-pref-keybinds': { ...preferences('keybinds', 'kb.newline'), only: 'wide' },
      'space-pref-advanced': preferences('advanced', 'devMode'),
    },
  };
}

/**
 * Without a third argument, the demo must show the same words as a real account: the stop 'splash'
 * waits for 'brand.loading' in both. The stop 'chats' waits for "Team Banyan" in the demo instead.
 * As demo is set either way, use this only for screens that the demo can open without steps.
 */
const shows = (at: string, sees: Words, demo = sees): Stop => ({ at, sees, demo });
/**
 * Leaves demo unset, so the demo skips these stops. If the screen is still worth a visit there
 * without the steps, spread the result and add demo, as the stop 'spaces' does: the demo then
 * waits only for 'spaces.rail.discover'.
 */
const after = (at: string, steps: Step[], sees: Words): Stop => ({ at, steps, sees });
