import { startDemoDeployment } from '@gannet/test-deployment/host';
import { startProgram } from './program';

/** What a user clicks, and what is there when the answer is painted, as XPath; "HOST" stands for the connection's name. */
export interface Step {
	target: string;
	answer: string;
}

export const connectionStep: Step = {
	target: `//*[@role='treeitem'][@aria-expanded='true'][contains(., 'HOST')]`,
	answer: `//*[@data-id='shop']`,
};

/** The milliseconds from each click to its answer. */
const clickThrough = (steps: readonly Step[], host: string) => `(async () => {
	const find = async path => {
		let element;
		while (!(element = document.evaluate(path, document, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue))
			await new Promise(requestAnimationFrame);
		return element;
	};
	const times = [];
	for (const { target, answer } of ${JSON.stringify(steps).replaceAll('HOST', host)}) {
		const element = await find(target);
		await new Promise(resolve => setTimeout(resolve, 1000)); // as a user would
		const start = performance.now();
		element.click();
		await find(answer);
		await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
		times.push(performance.now() - start);
	}
	return times;
})()`;

/** Each is the first click of its kind in a window of its own. Whatever else the machine does makes some look worse. */
export async function measureFirstClicks(steps: readonly Step[]): Promise<number[]> {
	const deployment = await startDemoDeployment();
	const { host } = new URL(deployment.connectionString);
	const best = steps.map(() => Number.POSITIVE_INFINITY);
	try {
		for (let round = 0; round < 3; round++) {
			const program = await startProgram({ args: [deployment.connectionString] });
			try {
				const times = await program.measure<number[]>(clickThrough(steps, host));
				times.forEach((time, step) => {
					best[step] = Math.min(best[step] as number, time);
				});
			} finally {
				await program.stop();
			}
		}
	} finally {
		await deployment.close();
	}
	return best;
}
