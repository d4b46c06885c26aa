// Links in our mails lead here, with their key after "#". Mail filters open links, and the key works
// only once. So only the button sends the key to the sign-in service.
const form = document.querySelector('form');
const button = form.querySelector('button');

function readLink() {
  const link = new URLSearchParams(location.hash.slice(1));
  form.elements.token.value = link.get('token');
  form.elements.type.value = link.get('type');
  form.elements.redirect_to.value = returnAddress(link.get('redirect_to'));
  button.disabled = !link.get('token');
}

/** Anybody can ask for a mail to any person, with a return address of their own: use only ours. */
function returnAddress(asked) {
  if (asked?.startsWith('halu:')) return 'halu://auth-callback';
  const ours = `${location.origin}/auth-callback`;
  const { protocol, hostname, href } = new URL(asked || ours);
  // The port differs where the app runs from its sources.
  return protocol === location.protocol && hostname === location.hostname ? href : ours;
}

// A second press would use a key that is used up, and show its error instead of the first answer.
form.addEventListener('submit', () => {
  button.disabled = true;
});
// Also when the person comes back to this page, or opens the link of another mail in it.
for (const event of ['pageshow', 'hashchange']) addEventListener(event, readLink);
