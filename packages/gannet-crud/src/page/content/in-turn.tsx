import { createQueue, nextTask } from '@gannet/gannet-utils';
import { type ReactNode, useEffect, useState } from 'react';

const enqueue = createQueue();

interface InTurnProps {
	/** It takes long to draw. */
	isLarge: boolean;
	/** Pixels that are kept free until then. */
	height: number;
	children: ReactNode;
}

/** Draws large content piece by piece, so that the page answers in between. */
export function InTurn({ isLarge, height, children }: InTurnProps) {
	const [hasTurn, setHasTurn] = useState(!isLarge);
	useEffect(() => {
		if (hasTurn) return;
		let isGone = false;
		void enqueue(async () => {
			if (isGone) return;
			setHasTurn(true);
			await nextTask();
		});
		return () => {
			isGone = true;
		};
	}, [hasTurn]);
	return hasTurn ? children : <div style={{ height }} />;
}
