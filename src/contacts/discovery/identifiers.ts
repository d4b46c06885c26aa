interface Dialling {
  /** The country's calling code. */
  cc: string;
  /** How many digits a number can have after the calling code. */
  nsnLengths: number[];
  /** Dialled before a number within the country. */
  trunk?: string;
}

const COUNTRIES = {
  IN: { cc: '91', nsnLengths: [10], trunk: '0' },
  US: { cc: '1', nsnLengths: [10], trunk: '1' },
  CA: { cc: '1', nsnLengths: [10], trunk: '1' },
  GB: { cc: '44', nsnLengths: [9, 10], trunk: '0' },
  AE: { cc: '971', nsnLengths: [8, 9], trunk: '0' },
  SG: { cc: '65', nsnLengths: [8] },
  AU: { cc: '61', nsnLengths: [9], trunk: '0' },
  DE: { cc: '49', nsnLengths: [6, 7, 8, 9, 10, 11], trunk: '0' },
  FR: { cc: '33', nsnLengths: [9], trunk: '0' },
  NP: { cc: '977', nsnLengths: [8, 9, 10], trunk: '0' },
  BD: { cc: '880', nsnLengths: [10], trunk: '0' },
  PK: { cc: '92', nsnLengths: [9, 10], trunk: '0' },
  LK: { cc: '94', nsnLengths: [9], trunk: '0' },
} satisfies Record<string, Dialling>;

export type Country = keyof typeof COUNTRIES;

/** The country of numbers that are written without a calling code. */
export const DEFAULT_COUNTRY: Country = 'IN';

const WITH_TRUNK_ZERO = Object.values<Dialling>(COUNTRIES).filter(({ trunk }) => trunk === '0');
/**
 * The number before an extension, such as "ext. 12" or "x12". Texts with other letters don't match.
 */
const BEFORE_EXTENSION = /^([^a-z;,#]*)(?:$|ext|[x;,#])/i;
const MAX_EMAIL_LENGTH = 254;

/** Returns an email address in its normalised form, or null if it is invalid. */
export function normalizeEmail(text: string | null | undefined): string | null {
  const address = text?.trim().toLowerCase() ?? '';
  return address.length <= MAX_EMAIL_LENGTH && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)
    ? address
    : null;
}

/** Returns a phone number in the form "+919876543210" (E.164), or null if it is invalid. */
export function normalizePhone(
  text: string | null | undefined,
  country = DEFAULT_COUNTRY,
): string | null {
  // Drop what precedes the number: a bracket, or an invisible character if the number was copied.
  const written = BEFORE_EXTENSION.exec(text ?? '')?.[1]?.replace(/^[^+\d]+/, '');
  if (!written) return null;
  const number = withCountryCode(written, COUNTRIES[country]);
  return plausible(number) ? `+${number}` : null;
}

function withCountryCode(written: string, { cc, nsnLengths, trunk }: Dialling): string {
  const digits = written.replace(/\D/g, '');
  if (written.startsWith('+')) return withoutTrunkZero(digits);
  if (digits.startsWith('00')) return withoutTrunkZero(digits.slice(2));
  if (nsnLengths.includes(digits.length)) return cc + digits;
  if (trunk && continues(digits, trunk, nsnLengths)) return cc + digits.slice(trunk.length);
  return continues(digits, cc, nsnLengths) ? digits : '';
}

/** Removes the zero that people write after the calling code, as in "+44 (0)20 …". */
function withoutTrunkZero(number: string): string {
  for (const { cc, nsnLengths } of WITH_TRUNK_ZERO)
    if (number[cc.length] === '0' && continues(number, `${cc}0`, nsnLengths))
      return cc + number.slice(cc.length + 1);
  return number;
}

/** Returns whether a complete national number follows `beginning`. */
const continues = (digits: string, beginning: string, nsnLengths: number[]): boolean =>
  digits.startsWith(beginning) && nsnLengths.includes(digits.length - beginning.length);

function plausible(number: string): boolean {
  if (number.startsWith('91')) return number.length === 12;
  return number.length >= 8 && number.length <= 15 && !number.startsWith('0');
}
