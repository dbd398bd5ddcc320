fetch('{{otherOrigin}}/private').catch(() => {});

const request = new XMLHttpRequest();
request.open('GET', '/late.css', false);
request.send();
