export type { ProxyOptions } from './proxy-options';
export { extractProxySecrets, mergeProxySecrets } from './proxy-secrets';
