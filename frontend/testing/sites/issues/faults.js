const request = new XMLHttpRequest();
request.open('GET', '/late.css', false);
request.send();
