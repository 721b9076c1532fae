import { openWindow } from '@gannet/desktop-runtime/page';

await openWindow(async () => {});
