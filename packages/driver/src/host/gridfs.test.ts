/*
 * Takes one bucket on a test deployment through uploads, whole and partial reads, revisions, an
 * abandoned upload and a lost piece. The steps build on each other: later counts hold only because
 * of what earlier steps stored or removed.
 */
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { VeltoClient } from './client';
import { GridFSBucket } from './gridfs';

test('keeps a file in pieces and gives back any part of it', async () => {
	const deployment = await startDeployment();
	const client = new VeltoClient(deployment.connectionString);
	const bucket = new GridFSBucket(client.db('files'), { chunkSizeBytes: 10 });
	const content = Buffer.from('0123456789abcdefghijklmnopqrstuvwxyz');
	const upload = bucket.openUploadStream('letters', { metadata: { a: 1 } });
	// The cuts fall across the pieces of 10: after 3 bytes none is full, after 25 pieces 0 and 1
	// are, after 36 piece 2 is, and the last 6 bytes become piece 3 at the end.
	await pipeline([content.subarray(0, 3), content.subarray(3, 25), content.subarray(25)], upload);
	expect(await bucket.find().toArray()).toMatchObject([
		{ _id: upload.id, length: 36, chunkSize: 10, metadata: { a: 1 } },
	]);
	expect(await bucket.chunks.countDocuments()).toBe(4);
	expect(await buffer(bucket.openDownloadStream(upload.id))).toEqual(content);
	expect(await buffer(bucket.openDownloadStreamByName('letters', { start: 8, end: 22 }))).toEqual(
		content.subarray(8, 22),
	);

	await pipeline([Buffer.from('new')], bucket.openUploadStream('letters'));
	expect(String(await buffer(bucket.openDownloadStreamByName('letters')))).toBe('new');
	expect(await buffer(bucket.openDownloadStreamByName('letters', { revision: 0 }))).toHaveLength(36);

	const given = bucket.openUploadStream('given up');
	deployment.disturb('insert', { delay: 30 });
	const received = deployment.record();
	// 25 bytes fill two pieces, whose insert is delayed so that abort comes while it is under way.
	given.write(Buffer.alloc(25));
	await expect.poll(() => received.at(-1)?.name).toBe('insert');
	await given.abort();
	expect(await bucket.chunks.countDocuments({ files_id: given.id })).toBe(0);

	await bucket.chunks.deleteOne({ files_id: upload.id, n: 1 });
	await expect(buffer(bucket.openDownloadStream(upload.id))).rejects.toThrow('Piece 1 of the file is missing');
	await bucket.delete(upload.id);
	await expect(buffer(bucket.openDownloadStream(upload.id))).rejects.toMatchObject({ code: 'ENOENT' });
	// What remains is the single piece of the second file named letters.
	expect(await bucket.chunks.countDocuments()).toBe(1);
	await client.close();
	await deployment.close();
});
