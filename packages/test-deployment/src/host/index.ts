export type { User } from './access';
export { startDemoDeployment } from './demo';
export { type Deployment, type DeploymentOptions, startDeployment } from './deployment';
export type { Disturbance, ReceivedCommand } from './disturbance';
