export { decodeCredential, type ProxyOptions } from './proxy-options';
export { extractProxySecrets, mergeProxySecrets } from './proxy-secrets';
