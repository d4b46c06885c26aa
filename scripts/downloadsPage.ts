/*
 * Turns the facts of one release into a complete HTML page, returned as a string. `downloadsPage`
 * fills a list of cards, leaves out the empty ones and sets the others into a fixed frame with
 * inline styles. The version and the notes pass through `escaped` on their way into the markup,
 * and the package size through `megabytes`.
 */
import type { ApkEntry } from '../src/shell/updates/updateManifest.ts';

interface Downloads {
  version: string;
  notes?: string;
  /**
   * The package for all processors. Without it, the Android card is missing and the browser card
   * gets another heading.
   */
  android?: ApkEntry;
  hasWindowsSetup?: boolean;
}

/** Offers only what the host has. The page needs no script, and no file of the app but its icon. */
export function downloadsPage({ version, notes, android, hasWindowsSetup }: Downloads): string {
  // The order here is the order on the page. A missing package or empty notes leave a falsy entry,
  // which gets no section below.
  const cards = [
    android &&
      `<h2>Android</h2>
      <p>For phones and tablets with Android 8 or newer. Open the file to install it; from then on Halu keeps itself up to date.</p>
      <a href="/downloads/Halu.apk" download>Download Halu ${escaped(version)} · ${megabytes(android.size)} MB</a>
      <small>SHA-256: ${android.sha256}</small>`,
    `<h2>${android ? 'On a computer' : 'In your browser'}</h2>
      <p>Halu runs in your browser, with nothing to install.</p>
      <a href="/">Open Halu on the web</a>
      ${hasWindowsSetup ? '<a href="/downloads/Halu-Setup.exe" download>Download for Windows</a>' : ''}`,
    notes && `<h2>New in ${escaped(version)}</h2><p class="notes">${escaped(notes)}</p>`,
  ];
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width, initial-scale=1" />
    <title>Get Halu</title>
    <link rel="icon" href="/icon.svg" />
    <style>${STYLE}</style>
  </head>
  <body>
    <main>
      <img src="/icon.svg" alt="" width="56" height="56" />
      <h1>Get Halu</h1>
      <p>A private messenger, end-to-end encrypted on your device.</p>
      ${cards.flatMap((card) => (card ? `<section>${card}</section>` : [])).join('\n')}
    </main>
  </body>
</html>
`;
}

/**
 * Rounds to whole units of 2^20 bytes, so 31,457,280 bytes give 30. Small or missing sizes give 1,
 * never 0.
 */
const megabytes = (bytes = 0) => Math.max(1, Math.round(bytes / 2 ** 20));

/**
 * Replaces each sign in a single pass, so the "&" of a new entity is not escaped again: "a<b"
 * becomes "a&#60;b".
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** In the colours of the two system themes. */
const STYLE = `
  :root { color-scheme: light dark; }
  body { margin: 0; font: 16px/1.5 system-ui, sans-serif;
    color: light-dark(#1b1d1a, #ede7d9); background: light-dark(#f4efe4, #0c0e0d); }
  main { max-width: 520px; margin: auto; padding: 48px 20px; }
  h1 { margin: 12px 0 0; font-size: 32px; }
  h2 { margin: 0; font-size: 19px; }
  p, small { color: light-dark(#55574f, #b0ab9e); }
  p { margin: 4px 0 16px; }
  section { margin-top: 16px; padding: 20px; border: 1px solid #8883; border-radius: 22px; }
  a { display: inline-block; margin: 0 8px 4px 0; padding: 12px 20px; border-radius: 14px;
    font-weight: 600; text-decoration: none; color: #1a1406; background: #d6a657; }
  small { display: block; margin-top: 8px; overflow-wrap: anywhere; }
  .notes { margin-bottom: 0; white-space: pre-line; }
`;
