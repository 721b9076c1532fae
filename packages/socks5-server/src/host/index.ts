export { NoAuthentication, UserPasswordAuthentication } from './authentication';
export { ipToBytes } from './ip-to-bytes';
export { type ConnectionListener, createServer, Server } from './server';
