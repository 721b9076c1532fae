import { config } from 'zod';

// The page's policy forbids code made from texts, which validators otherwise try first.
config({ jitless: true });

export { z } from 'zod';
