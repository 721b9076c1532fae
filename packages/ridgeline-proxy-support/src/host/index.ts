export { type AgentFetch, createFetch } from './fetch';
export { hookLogger } from './hook-logger';
export { createAgent, getProxyOptions, ProxyAgent } from './proxy-agent';
export { createSocks5Tunnel, type Tunnel } from './socks5-tunnel';
export { resetSystemCACache, serveSystemCertificates, systemCA, useSystemCertificatesOf } from './system-ca';
