// Emailed links lead to this page, with their key after "#". Email filters open links to check them,
// and the key works only once. So only the button sends the key to the sign-in service.
const form = document.querySelector('form');
const button = form.querySelector('button');

function readLink() {
  const link = new URLSearchParams(location.hash.slice(1));
  form.elements.token.value = link.get('token');
  form.elements.type.value = link.get('type');
  form.elements.redirect_to.value = returnAddress(link.get('redirect_to'));
  button.disabled = !link.get('token');
}

/** Returns one of our own addresses, because anybody can request an email with another one. */
function returnAddress(asked) {
  if (asked?.startsWith('halu:')) return 'halu://auth-callback';
  const ours = `${location.origin}/auth-callback`;
  const { protocol, hostname, href } = new URL(asked || ours);
  // The port differs where the app runs from its sources.
  return protocol === location.protocol && hostname === location.hostname ? href : ours;
}

// A second click would send the used key again, and its error would replace the first response.
form.addEventListener('submit', () => {
  button.disabled = true;
});
// The person may return to this page, or open the link of another email in the same tab.
for (const event of ['pageshow', 'hashchange']) addEventListener(event, readLink);
