export { extractProxySecrets, mergeProxySecrets, type ProxyOptions } from './proxy-secrets';
