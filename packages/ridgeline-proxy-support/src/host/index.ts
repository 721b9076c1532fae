export { type AgentFetch, createFetch } from './fetch';
export { proxyForUrl } from './find-proxy';
export { hookLogger } from './hook-logger';
export { createAgent, type ProxyAgent } from './proxy-agent';
export { createSocks5Tunnel, type Tunnel } from './socks5-tunnel';
export { type Certificates, mergeCA, resetSystemCACache, type SystemCA, systemCA } from './system-ca';
