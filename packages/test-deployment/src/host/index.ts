export type { User } from './access';
export { createAuthority } from './certificates';
export { startDemoDeployment } from './demo';
export { type Deployment, type DeploymentOptions, startDeployment } from './deployment';
export type { Disturbance, ReceivedCommand } from './disturbance';
export { type HttpProxy, startHttpProxy } from './network/http-proxy';
export { startIdentityProvider, type TestIdentityProvider } from './network/identity-provider';
export { startNameServer } from './network/name-server';
export { type SSHServer, startSSHServer } from './network/ssh-server';
