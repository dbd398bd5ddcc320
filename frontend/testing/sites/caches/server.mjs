// The browser may use each answer again.
export function handle(request, response) {
  response.setHeader('Cache-Control', 'max-age=3600');
  return false;
}
