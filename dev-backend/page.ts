import { createHash } from 'node:crypto';
import type { Answer } from './http.ts';

/** HTML that goes into a page unchanged. All other text is escaped. */
export class Html {
  readonly #text: string;

  constructor(text: string) {
    this.#text = text;
  }

  toString() {
    return this.#text;
  }
}

export function html(parts: TemplateStringsArray, ...values: (string | Html | Html[])[]): Html {
  const texts = values.map((value) =>
    typeof value === 'string' ? escapeText(value) : [value].flat().join(''),
  );
  return new Html(String.raw({ raw: parts }, ...texts));
}

const escapeText = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** A page of the stand-in itself, light or dark like the person's system. */
export function page(title: string, body: Html, script = ''): Answer {
  const scriptHash = createHash('sha256').update(script).digest('base64');
  return {
    status: 200,
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'cache-control': 'no-store',
      'content-security-policy': `default-src 'none'; style-src 'unsafe-inline'; connect-src 'self'; script-src 'sha256-${scriptHash}'; frame-ancestors 'none'`,
      // With "no-referrer", forms would send the origin "null", which the server refuses.
      'referrer-policy': 'same-origin',
    },
    body: html`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>${new Html(STYLE)}</style>
${body}
<script>${new Html(script)}</script>
`.toString(),
  };
}

const STYLE = `
:root {
  color-scheme: light dark;
  --back: light-dark(#f6f5f1, #131513);
  --card: light-dark(#ffffff, #1d201e);
  --line: light-dark(#dedcd4, #333835);
  --text: light-dark(#1c1f1d, #ece9e0);
  --faint: light-dark(#66695f, #a2a59b);
  --accent: light-dark(#1d5c43, #8fd1b2);
  --on-accent: light-dark(#ffffff, #10201a);
}
* { box-sizing: border-box; }
body { margin: 0; background: var(--back); color: var(--text); font: 16px/1.5 system-ui, sans-serif; }
main { max-width: 640px; margin: 0 auto; padding: 48px 20px; }
main.narrow { max-width: 420px; }
h1 { margin: 0 0 4px; font-size: 28px; line-height: 1.2; }
h2 { margin: 0; font-size: 17px; }
p { margin: 0 0 20px; }
.faint { color: var(--faint); font-size: 14px; }
a { color: var(--accent); }
article { margin: 12px 0; padding: 16px 20px; background: var(--card); border: 1px solid var(--line); border-radius: 14px; overflow-wrap: anywhere; }
article p { margin: 8px 0 0; }
.code { font: 600 28px/1.3 ui-monospace, monospace; letter-spacing: 0.12em; }
label { display: block; margin-top: 24px; color: var(--faint); font-size: 14px; }
input, button { width: 100%; margin: 6px 0; padding: 12px 16px; color: inherit; background: var(--card); border: 1px solid var(--line); border-radius: 12px; font: inherit; text-align: left; }
button { cursor: pointer; overflow-wrap: anywhere; }
button:hover { border-color: var(--accent); }
button.primary { color: var(--on-accent); background: var(--accent); font-weight: 600; text-align: center; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
`;
