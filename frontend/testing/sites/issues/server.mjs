/**
 * Gives the start page a policy that blocks inline styles, and answers two addresses itself. True
 * means that the response has ended.
 */
export function handle(request, response) {
  if (request.url === '/') {
    response.setHeader('Content-Security-Policy', "style-src 'self'");
  } else if (request.url === '/cookie') {
    response.setHeader('Set-Cookie', 'crumb=1; SameSite=None');
  }
  if (request.url === '/cookie' || request.url === '/private') {
    response.end('ok');
    return true;
  }
  return false;
}
