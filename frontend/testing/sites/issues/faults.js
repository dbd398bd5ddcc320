fetch('{{otherOrigin}}/private').catch(() => {});
fetch('/cookie');
const request = new XMLHttpRequest();
request.open('GET', '/late.css', false);
request.send();
