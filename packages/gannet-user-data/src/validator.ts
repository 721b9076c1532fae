import { config, type z } from 'zod';

// The page's policy forbids code made from texts, which validators otherwise try first.
config({ jitless: true });

export { z } from 'zod';

/** The validator that keeps fields which only a newer version of the program knows. Its type hides them. */
export const keepForeignFields = <Shape extends z.ZodRawShape>(schema: z.ZodObject<Shape>) =>
	schema.loose() as unknown as z.ZodObject<Shape>;
