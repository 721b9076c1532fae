import { createHmac, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';

export const sign = (body: string | Buffer, key: Buffer): string =>
	createHmac('sha256', key).update(body).digest('base64');

/** A message as it is sent. Each side signs what it says, so neither takes anything from somebody else. */
export function prepareMessage(content: object, key: Buffer) {
	const body = JSON.stringify(content);
	const headers = {
		'content-type': 'application/json',
		'content-length': Buffer.byteLength(body),
		'x-signature': sign(body, key),
	};
	return { body, headers };
}

/** Gives the message's content, if it comes from somebody who has the key and nobody has changed it. */
export async function readSignedMessage<Content>(message: IncomingMessage, key: Buffer): Promise<Content> {
	const [signature, ...others] = message.headersDistinct['x-signature'] ?? [];
	if (signature === undefined) throw new Error('Missing signature');
	if (others.length) throw new Error('Multiple signatures');
	const body = await buffer(message);
	const [expected, given] = [Buffer.from(sign(body, key)), Buffer.from(signature)];
	if (expected.length !== given.length || !timingSafeEqual(expected, given)) throw new Error('Signature mismatch');
	return JSON.parse(body.toString());
}
