/*
 * Takes an invite from typed text or a given code through three steps: a lookup, a preview of the
 * space, and joining it. One `lookup` value drives the screen: null means nothing was asked, and
 * otherwise it holds a pending request, an answer or an error. Submitting stores a new lookup, an
 * effect sends it to the backend, and the answer is merged back only if that same object is still
 * current. A found preview then mounts the second card, which joins the space or just opens it if
 * the person is already a member.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Spoken } from '@/ui/Spoken';
import { failureText } from '../backend/refusals';
import { Button } from '../kit/Button';
import { Field } from '../kit/Field';
import { Ico } from '../kit/Ico';
import { SpaceIcon } from '../kit/SpaceIcon';
import { spacesStyles } from '../kit/tokens';
import type { InvitePreview } from '../model/invite';
import { WEB_HOST } from '../model/links';
import { useSpacesStore } from '../state/spacesStore';
import { Counts } from './Counts';
import { useEnterSpace } from './useEnterSpace';
import { useReadyBackend } from './useReadyBackend';

/**
 * Only for display, in the placeholder and the example link of the hint. It is not looked up
 * unless someone types it.
 */
const SAMPLE_CODE = 'pQwRnvX';

/**
 * One request and its outcome. At most one of `preview` and `error` gets set, and requests are
 * told apart by object identity, so two lookups of the same code stay separate.
 */
interface Lookup {
  /**
   * Trimmed and not blank, because `lookupOf` returns null for blank text.
   */
  code: string;
  /** Null if the invite doesn't exist. Undefined until the response has arrived. */
  preview?: InvitePreview | null;
  /** Why the invite could not be looked up. */
  error?: unknown;
}

/** Accepts an invite's code or link, and shows its space. Looks up a given code at once. */
export function InviteCard({ givenCode = '' }: { givenCode?: string }) {
  const t = useT();
  const styles = useStyles();
  const backend = useReadyBackend();
  // `givenCode` only sets the starting state. A later change of the prop alters neither the text
  // nor the lookup.
  const [text, setText] = useState(givenCode);
  const [lookup, setLookup] = useState(lookupOf(givenCode));
  // Also true while the backend isn't ready, so a code from a link shows the spinner until the
  // request can be sent and answered.
  const isLookingUp = lookup !== null && lookup.preview === undefined && !lookup.error;

  // Runs again when the backend becomes ready, which sends a lookup that was waiting. Storing the
  // answer changes `lookup` as well, but then `isLookingUp` is false and no second request
  // follows.
  useEffect(() => {
    if (!backend || !lookup || !isLookingUp) return;
    // Ignore the response if the text was edited after the request.
    const show = (answer: Omit<Lookup, 'code'>) =>
      setLookup((current) => (current === lookup ? { ...lookup, ...answer } : current));
    // A rejection is kept apart from a null preview, so a failed connection shows its own message
    // instead of calling the invite invalid.
    backend.previewInvite(lookup.code).then(
      (preview) => show({ preview }),
      (error) => show({ error }),
    );
  }, [backend, lookup, isLookingUp]);

  const lookUp = () => setLookup(lookupOf(text));
  // Clearing the lookup hides the old result or error at once, stops the spinner, and makes a
  // pending answer fail the identity check in `show`.
  function edit(typed: string) {
    setText(typed);
    setLookup(null);
  }

  return (
    <>
      <View style={styles.card}>
        <View style={styles.lead}>
          <View style={styles.circle}>
            <Ico name="link" color="#FFFFFF" />
          </View>
          <View style={styles.texts}>
            <Text style={styles.title}>{t('spaces.discover.inviteTitle')}</Text>
            <Text style={styles.note}>
              {t('spaces.discover.inviteHint', { example: `${WEB_HOST}/s/${SAMPLE_CODE}` })}
            </Text>
          </View>
        </View>
        <View style={styles.entry}>
          <Field
            aria-label={t('spaces.discover.inviteTitle')}
            placeholder={SAMPLE_CODE}
            autoCapitalize="none"
            autoCorrect={false}
            value={text}
            onChangeText={edit}
            onSubmitEditing={lookUp}
            style={styles.texts}
          />
          <Button
            small
            title={t('spaces.discover.inviteGo')}
            loading={isLookingUp}
            disabled={text.trim() === ''}
            onPress={lookUp}
          />
        </View>
      </View>
      {(lookup?.preview === null || lookup?.error) && (
        <Spoken role="alert">
          <Text style={styles.invalid}>
            {lookup.error ? failureText(lookup.error) : t('spaces.discover.inviteBad')}
          </Text>
        </Spoken>
      )}
      {lookup?.preview && <InvitedSpace preview={lookup.preview} />}
    </>
  );
}

/**
 * Blank text gives null, so submitting it from the keyboard clears the result without a request.
 * For example, "  abc " gives the code "abc".
 */
const lookupOf = (text: string): Lookup | null => (text.trim() ? { code: text.trim() } : null);

function InvitedSpace({ preview }: { preview: InvitePreview }) {
  const { id, name, iconUrl, accent, mode } = preview.space;
  const t = useT();
  const styles = useStyles();
  const enterSpace = useEnterSpace();
  const [isJoining, setJoining] = useState(false);

  // The button stays in its loading state until the space has been opened. If `run` yields no
  // space, nothing is opened and the button can be pressed again.
  async function accept() {
    setJoining(true);
    const { run, applyDefaultNotify } = useSpacesStore.getState();
    const space = await run(
      (backend) => backend.acceptInvite(preview.code),
      t('spaces.discover.joined', { name }),
    );
    // The notification default comes before `enterSpace`, which can leave this screen, or return
    // early if the person has already left it.
    if (space) {
      await applyDefaultNotify(space.id);
      await enterSpace(space.id);
    }
    setJoining(false);
  }

  return (
    <View style={[styles.card, styles.invited]}>
      <View style={styles.lead}>
        <SpaceIcon name={name} url={iconUrl} accent={accent} size={52} active />
        <View style={styles.texts}>
          <Text style={styles.title}>{name}</Text>
          <Counts {...preview} />
          <Text style={styles.note}>
            {mode === 'private'
              ? `🔒 ${t('spaces.chan.e2ee')}`
              : t('spaces.discover.communityNote')}
          </Text>
        </View>
      </View>
      {preview.alreadyMember ? (
        <Button small title={t('spaces.discover.open')} onPress={() => enterSpace(id)} />
      ) : (
        <Button
          small
          kind="success"
          title={t('spaces.discover.accept')}
          loading={isJoining}
          onPress={accept}
        />
      )}
    </View>
  );
}

/**
 * The lead and the entry each start at 240 wide and grow. With the gap of 12, padding of 28 and
 * borders of 2, they share a line from a card width of 522, and wrap below that.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    padding: 14,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.card,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: 12,
  },
  invited: { borderColor: S.accent },
  lead: { flexGrow: 1, flexBasis: 240, flexDirection: 'row', alignItems: 'center', gap: 12 },
  entry: { flexGrow: 1, flexBasis: 240, flexDirection: 'row', alignItems: 'center', gap: 8 },
  circle: {
    width: 40,
    height: 40,
    borderRadius: 20,
    backgroundColor: S.success,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, minWidth: 0, gap: 3 },
  title: { color: S.text, fontSize: 15.5, fontWeight: '600' },
  note: { color: S.text2, fontSize: 12.5 },
  invalid: { color: S.danger, fontSize: 13.5 },
}));
