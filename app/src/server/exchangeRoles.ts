/**
 * What the messages of a type do for their exchange, which is a request with its response or a WebSocket. All others are
 * only about it.
 */
export const exchangeRoles: Readonly<Partial<Record<string, 'begins' | 'describes' | 'ends'>>> = {
  'http.request.started': 'begins',
  'http.response.received': 'describes',
  'http.request.completed': 'ends',
  'http.request.failed': 'ends',
  'websocket.created': 'begins',
  'websocket.opened': 'describes',
  'websocket.closed': 'ends',
};
