export { type AuthenticationHandler, NoAuthentication, UserPasswordAuthentication } from './authentication';
export { ipToBytes } from './ip-to-bytes';
export { type ConnectionListener, type ConnectRequest, createServer, Server, type ServerOptions } from './server';
