import dns from 'node:dns/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { getCloudInfo } from './cloud-info';

const ranges = {
	aws: { v4: [['10.1.0.0', 16]], v6: [['2001:db8:1::', 48]] },
	gcp: { v4: [['10.2.0.0', 16]], v6: [] },
	azure: { v4: [['10.3.4.0', 25]], v6: [] },
};
const none = { isAws: false, isGcp: false, isAzure: false };

afterEach(() => {
	vi.restoreAllMocks();
});

test('tells the provider by the address, else by the name that the host stands for', async () => {
	const download = vi.fn(async () => Response.json(ranges));
	const getInfo = (host: string) => getCloudInfo(host, download);
	expect(await getInfo('')).toEqual(none);
	download.mockRejectedValueOnce(new Error('offline'));
	await expect(getInfo('10.1.2.3')).rejects.toThrow('offline');

	const resolve = vi.spyOn(dns, 'resolveCname').mockRejectedValue(new Error('no such record'));
	expect(await getInfo('10.1.2.3')).toEqual({ ...none, isAws: true });
	expect(await getInfo('2001:db8:1::7')).toEqual({ ...none, isAws: true });
	expect(await getInfo('10.2.2.3')).toEqual({ ...none, isGcp: true });
	expect(await getInfo('10.3.4.127')).toEqual({ ...none, isAzure: true });
	expect(await getInfo('10.3.4.128')).toEqual(none);
	resolve.mockResolvedValue(['lb-1.eu-west-1.elb.amazonaws.com']);
	expect(await getInfo('10.3.4.128')).toEqual({ ...none, isAws: true });
	expect(download).toHaveBeenCalledTimes(2);
});
