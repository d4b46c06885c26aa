/**
 * A script that runs in a mini app's page. On a phone, the app injects it into the web view. In a
 * browser, nothing can be injected into a frame, so the web build serves it as /mini-app-bridge.js.
 * The package.json beside this file lets the build script import it in Node.
 */
export const BRIDGE_CLIENT_JS = `(function () {
  if (window.Halu && window.__haluBridge) return;
  var pending = new Map();
  var count = 0;

  function send(request) {
    if (window.ReactNativeWebView) window.ReactNativeWebView.postMessage(JSON.stringify(request));
    else if (window.parent !== window) window.parent.postMessage(request, '*');
    else throw new Error('Not running inside Halu');
  }

  function call(method, data) {
    return new Promise(function (resolve, reject) {
      var request = { halu: 1, id: 'r' + ++count + '_' + Date.now().toString(36), method: method };
      if (data !== undefined) request.data = data;
      pending.set(request.id, { resolve: resolve, reject: reject });
      try {
        send(request);
      } catch (error) {
        pending.delete(request.id);
        reject(error);
      }
    });
  }

  function receive(response) {
    var waiting = response && response.halu === 1 && pending.get(response.id);
    if (!waiting) return;
    pending.delete(response.id);
    if (response.ok === true) waiting.resolve(response.result);
    else waiting.reject(new Error(response.error));
  }

  window.addEventListener('message', function (event) {
    if (event.source === window.parent) receive(event.data);
  });
  window.__haluBridge = { receive: receive };
  window.Halu = {
    close: function () { return call('close'); },
    getUser: function () { return call('getUser'); },
    sendData: function (data) { return call('sendData', data); },
  };
})();
`;
