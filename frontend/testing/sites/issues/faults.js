/**
 * Requests "/private" synchronously, so the page stands still until the answer is there.
 */
const request = new XMLHttpRequest();
request.open('GET', '/private', false);
request.send();
