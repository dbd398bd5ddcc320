/**
 * Only adds headers, for the start page and for one address that sets cookies, and leaves the
 * answer itself to the caller by returning false.
 */
export function handle(request, response) {
  if (request.url === '/') {
    response.setHeader('Content-Security-Policy-Report-Only', "img-src 'self' data:; object-src 'none'");
    response.setHeader('Permissions-Policy', 'geolocation=()');
  }
  if (request.url === '/next.html?cookies') {
    // The first one lacks the attribute Secure.
    response.setHeader('Set-Cookie', ['refused=1; SameSite=None', 'accepted=1']);
  }
  return false;
}
