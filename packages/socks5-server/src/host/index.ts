export { type AuthenticationHandler, NoAuthentication, UserPasswordAuthentication } from './authentication';
export { type ConnectRequest, Server } from './server';
