import type { ReactNode, Ref } from 'react';
import { textOfNode } from '../foundation/elements';
import { definePolymorphic, type PolymorphicProps } from '../foundation/polymorph';
import { useMergeRefs } from '../foundation/ref-hooks';
import { InputOption, InputOptionContent } from '../input-option/input-option';

interface SearchResultOwnProps {
	description?: ReactNode;
	disabled?: boolean;
	/** From the search input. */
	highlighted?: boolean;
	inputRef?: Ref<HTMLElement>;
}

export type SearchResultProps = PolymorphicProps<SearchResultOwnProps>;

/** An entry of the menu under a search input. Its text becomes the search text when it is chosen. */
export const SearchResult = definePolymorphic<SearchResultOwnProps>((props, ref) => {
	const {
		as = 'li',
		description,
		inputRef,
		children,
		'aria-label': label,
		'aria-labelledby': labelledBy,
		...rest
	} = props;
	return (
		<InputOption
			{...rest}
			as={as}
			ref={useMergeRefs([ref, inputRef])}
			aria-labelledby={labelledBy}
			aria-label={label || (labelledBy ? '' : textOfNode(children))}
		>
			<InputOptionContent description={description} preserveIconSpace={false}>
				<strong>{children}</strong>
			</InputOptionContent>
		</InputOption>
	);
}, 'SearchResult');
