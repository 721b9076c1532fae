import { type ComponentPropsWithRef, type ReactNode, useRef } from 'react';

/** Lets a control of the caller choose files for the page itself, which gets them without their paths. */
export function FileSelector({
	trigger,
	onSelect,
	...rest
}: Omit<ComponentPropsWithRef<'input'>, 'onSelect' | 'ref'> & {
	trigger: (props: { onClick: () => void }) => ReactNode;
	onSelect: (files: File[]) => void;
}) {
	const input = useRef<HTMLInputElement>(null);
	return (
		<>
			<input
				{...rest}
				ref={input}
				type="file"
				hidden
				onChange={event => {
					onSelect(Array.from(event.currentTarget.files ?? []));
					// The input forgets the file, or the same one could not be chosen again.
					event.currentTarget.value = '';
				}}
			/>
			{trigger({ onClick: () => input.current?.click() })}
		</>
	);
}
