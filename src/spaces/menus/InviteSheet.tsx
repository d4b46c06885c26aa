/*
 * Shows a sheet that creates an invite link and offers it for copying, sharing or passing on
 * through `InviteContacts`. `InviteSheet` decides whether the user may invite at all and keeps the
 * chosen limits. `Invitation` is mounted only while the sheet is open and requests a link as soon
 * as it mounts. Changed limits travel up through `onChangeLimits`, come back as props, and take
 * effect when the user asks for a new link.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { shareText } from '@/ui/shareLink';
import { Button } from '../kit/Button';
import { ChipChoice } from '../kit/ChipChoice';
import { Hoverable } from '../kit/Hoverable';
import { SectionLabel } from '../kit/SectionLabel';
import { Sheet } from '../kit/Sheet';
import { setString } from '../kit/setString';
import { spacesStyles } from '../kit/tokens';
import type { SpaceInvite } from '../model/invite';
import { inviteUrl } from '../model/links';
import { has, P } from '../model/permissions';
import { useBasePerms, useSpace } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { InviteContacts } from './InviteContacts';

interface InviteSheetProps {
  visible: boolean;
  onClose: () => void;
  spaceId: string;
  /** The channel that the invite opens. */
  channelId?: string;
}

type Limits = Pick<SpaceInvite, 'maxAgeSec' | 'maxUses'>;

/**
 * The chips for the lifetime of an invite. 0 stands for an invite that never expires, which the
 * summary relies on when it tests `maxAgeSec` for truth. Each `key` completes a translation key
 * such as `spaces.ui.age.7d`, so a new entry needs a translation as well.
 */
const AGES = [
  { seconds: 1800, key: '30m' },
  { seconds: 3600, key: '1h' },
  { seconds: 86_400, key: '1d' },
  { seconds: 604_800, key: '7d' },
  { seconds: 0, key: 'never' },
] as const;
/**
 * 0 stands for unlimited uses. Because 0 is falsy, `value || '∞'` labels it "∞", while 25 becomes
 * "25".
 */
const USES = [0, 1, 5, 25, 100].map((value) => ({ value, label: String(value || '∞') }));

/** Creates a new invite at each opening, with the last chosen limits. */
export function InviteSheet({ visible, onClose, spaceId, channelId }: InviteSheetProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  const name = useSpace(spaceId)?.name ?? '';
  const mayInvite = has(useBasePerms(spaceId), P.CREATE_INVITE);
  // This state sits above the check of `visible`, so the chosen limits outlast the closing of the
  // sheet. They begin at 7 days and unlimited uses. The initial age has to be one of `AGES`, or
  // the summary would find no label for it.
  const [limits, setLimits] = useState<Limits>({ maxAgeSec: 604_800, maxUses: 0 });
  // Must stay below the hooks, which React needs to run in the same order at each render.
  // Returning null also unmounts `Invitation`, which drops the old link and makes the next opening
  // request a new one.
  if (!visible) return null;

  return (
    <Sheet visible onClose={onClose} title={tx('Invite friends to {{name}}', { name })}>
      {mayInvite && !isDemo ? (
        <Invitation {...{ spaceId, channelId, name, limits }} onChangeLimits={setLimits} />
      ) : (
        <Text style={styles.refusal}>
          {isDemo
            ? t('spaces.ui.inviteDemo')
            : tx('You don’t have permission to create invites in this Space.')}
        </Text>
      )}
    </Sheet>
  );
}

interface InvitationProps extends Pick<InviteSheetProps, 'spaceId' | 'channelId'> {
  name: string;
  limits: Limits;
  onChangeLimits: (limits: Limits) => void;
}

function Invitation({ spaceId, channelId, name, limits, onChangeLimits }: InvitationProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  const [link, setLink] = useState('');
  const [isEditing, setEditing] = useState(false);
  // Numbers the requests. It is a ref because `makeLink` must see the current number after its
  // `await`, where a state variable would still have the value from the render that started the
  // call.
  const lastRequest = useRef(0);

  // Runs once on mounting and again for each press of the new link button, with the limits of the
  // render that it was called from.
  async function makeLink() {
    const request = ++lastRequest.current;
    setEditing(false);
    // Clear the old link, so that nobody shares it in place of one with the new limits.
    setLink('');
    // Only the newest request may set the link. If requests 1 and 2 overlap and 1 answers last, 1
    // !== 2 and its invite is ignored. Without an invite the link stays empty, which keeps the
    // copy and share buttons disabled.
    const invite = await run((backend) => backend.createInvite(spaceId, { ...limits, channelId }));
    if (invite && request === lastRequest.current) setLink(inviteUrl(invite.code));
  }
  // An effect event sees the current props without being a dependency, so the effect below can run
  // for the mounting alone. With `limits` as a dependency, each tap on a chip would create another
  // invite.
  const onOpened = useEffectEvent(makeLink);
  // `void` discards the promise, since React accepts only a cleanup function or undefined from an
  // effect.
  useEffect(() => void onOpened(), []);

  const copy = () => setString(link, t('spaces.ui.inviteCopied'));
  // Falls back to copying when `shareText` reports no success. The fallback copies the bare link,
  // not the whole message.
  async function share() {
    const message = tx('Join {{name}} on Halu: {{link}}', { name, link });
    if (!(await shareText({ message }))) await copy();
  }

  const { maxAgeSec, maxUses } = limits;
  const ages = AGES.map(({ seconds, key }) => ({
    value: seconds,
    label: t(`spaces.ui.age.${key}`),
  }));
  // Finds the translated label of the chosen age: 3600 gives the label for "1h". For 0 the label
  // is found too, but `expiry` uses a text of its own.
  const time = ages.find(({ value }) => value === maxAgeSec)?.label;
  const expiry = maxAgeSec ? t('spaces.ui.expiresIn', { time }) : t('spaces.ui.neverExpires');
  const uses = maxUses ? t('spaces.ui.uses', { count: maxUses }) : t('spaces.ui.unlimitedUses');

  return (
    <View style={styles.blocks}>
      <View style={styles.linkBlock}>
        <SectionLabel>{t('spaces.ui.sendInvite')}</SectionLabel>
        <View style={styles.linkBox}>
          <Text selectable numberOfLines={1} ellipsizeMode="middle" style={styles.link}>
            {link || tx('Generating…')}
          </Text>
          <Button small title={t('spaces.ui.copy')} disabled={!link} onPress={copy} />
        </View>
        <View style={styles.summary}>
          <Text style={styles.note}>{`${expiry} · ${uses} · `}</Text>
          <Hoverable aria-expanded={isEditing} hitSlop={10} onPress={() => setEditing(!isEditing)}>
            <Text style={styles.edit}>{t('spaces.ui.editInvite')}</Text>
          </Hoverable>
        </View>
      </View>
      {isEditing && (
        <View style={styles.panel}>
          <ChipChoice
            label={t('spaces.ui.expireAfter')}
            options={ages}
            value={maxAgeSec}
            onChange={(maxAgeSec) => onChangeLimits({ maxAgeSec, maxUses })}
          />
          <ChipChoice
            label={t('spaces.ui.maxUses')}
            options={USES}
            value={maxUses}
            onChange={(maxUses) => onChangeLimits({ maxAgeSec, maxUses })}
          />
          <Button small title={t('spaces.ui.newLink')} onPress={makeLink} />
        </View>
      )}
      <Button
        kind="secondary"
        icon="share-outline"
        title={t('common.share')}
        disabled={!link}
        onPress={share}
      />
      <InviteContacts spaceId={spaceId} spaceName={name} link={link} />
      <Text style={styles.note}>
        {tx(
          'Anyone with this link can join. You can revoke it any time in Space Settings → Invites.',
        )}
      </Text>
    </View>
  );
}

/**
 * Both components take their styles from here. `flex: 1` gives the link the rest of its row, so a
 * long address is shortened in the middle and the copy button keeps its place.
 */
const useStyles = spacesStyles((S) => ({
  refusal: { color: S.text2, fontSize: 14, lineHeight: 20 },
  blocks: { gap: 14 },
  linkBlock: { gap: 8 },
  linkBox: {
    padding: 6,
    paddingLeft: 12,
    borderRadius: 8,
    backgroundColor: S.bg0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  link: { flex: 1, color: S.text, fontSize: 14 },
  summary: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  note: { color: S.text3, fontSize: 12.5 },
  edit: { color: S.accentLight, fontSize: 12.5, fontWeight: '600' },
  panel: { padding: 12, borderRadius: 8, backgroundColor: S.bg1, gap: 14 },
}));
