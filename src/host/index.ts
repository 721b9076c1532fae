import { openHost } from '@gannet/desktop-runtime/host';

openHost(async () => () => {});
