import { expect, test } from 'vitest';
import { createMailbox } from './mailbox.ts';

test('the page of sent mails shows the newest first, and escapes their text', async () => {
  const mailbox = createMailbox();
  const mail = { to: 'asha@test.invalid', subject: 'First', text: '' };
  mailbox.send(mail);
  mailbox.send({ ...mail, subject: '<script>', link: 'http://localhost/?a="&b=\'' });

  const page = String((await mailbox.serve({ path: '' } as never)).body);
  expect(page.indexOf('&#60;script&#62;')).toBeLessThan(page.indexOf('First'));
  expect(page).toContain('<a href="http://localhost/?a=&#34;&#38;b=&#39;">');
});
