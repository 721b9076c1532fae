export type { User } from './access';
export { type Deployment, type DeploymentOptions, startDeployment } from './deployment';
export type { Disturbance, ReceivedCommand } from './disturbance';
