export function handle(request, response) {
  if (request.url === '/') {
    response.setHeader('Content-Security-Policy-Report-Only', "img-src 'self' data:; object-src 'none'");
    response.setHeader('Permissions-Policy', 'geolocation=()');
  }
  return false;
}
