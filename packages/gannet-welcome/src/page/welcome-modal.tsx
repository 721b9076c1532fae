/*
 * Shows a greeting dialog with a drawing and, if the user's preferences allow network traffic, a
 * notice about usage data. The dialog keeps no state: the caller says whether it is open and
 * learns through one callback that it should close. That callback's argument tells an ordinary
 * goodbye from a wish to see the settings. In the drawing the discs are listed from the lowest to
 * the highest, since SVG paints later shapes over earlier ones.
 */
import { Link, MarketingModal, palette } from '@gannet/gannet-components/page';
import { usePreference } from '@gannet/gannet-preferences-model/page';

const { black, green, white, yellow } = palette;
/**
 * Spread on a group, these attributes are inherited by the shapes in it. `as const` keeps the
 * literal types that the SVG props ask for.
 */
const outline = { stroke: black, strokeWidth: 6, strokeLinejoin: 'round', strokeLinecap: 'round' } as const;

/** Discs that pile up. */
const WelcomeGraphic = ({ className }: { className?: string }) => (
	<svg viewBox="0 0 480 640" width={156} height={209} role="presentation" aria-hidden className={className}>
		<path
			d="M92 470C20 380 52 236 158 190C262 144 400 196 430 312C460 428 396 560 276 584C202 598 138 528 92 470Z"
			fill={green.light2}
		/>
		<path d="M60 596C170 636 330 634 432 586" fill="none" strokeDasharray="22 20" {...outline} />
		<path d="M34 300C52 190 120 96 226 62" fill="none" strokeDasharray="22 20" {...outline} />
		{[
			{ y: 500, turn: -4, side: green.base, top: green.light3 },
			{ y: 400, turn: 5, side: white, top: white },
			{ y: 300, turn: -8, side: yellow.base, top: yellow.light2 },
			{ y: 180, turn: 12, side: yellow.base, top: yellow.light2 },
		].map(({ y, turn, side, top }) => (
			<g key={y} transform={`translate(240 ${y}) rotate(${turn})`} {...outline}>
				<path d="M-140 0V46C-140 74 -77 96 0 96S140 74 140 46V0Z" fill={side} />
				<ellipse rx="140" ry="48" fill={top} />
			</g>
		))}
	</svg>
);

interface WelcomeModalProps {
	isOpen: boolean;
	/** With true the user wants to see the settings. */
	closeModal(openSettings?: boolean): void;
}

/** Greets people who start Gannet for the first time. */
export function WelcomeModal({ isOpen, closeModal }: WelcomeModalProps) {
	// Without network traffic there is no notice, and so no way from here to the settings.
	const networkTraffic = usePreference('networkTraffic');
	// The arrow functions drop whatever the dialog hands to its callbacks; an event passed on
	// would count as `openSettings`.
	return (
		<MarketingModal
			open={isOpen}
			title="Welcome to Gannet"
			graphic={<WelcomeGraphic />}
			showBlob
			blobPosition="top right"
			buttonText="Start"
			onButtonClick={() => closeModal()}
			onClose={() => closeModal()}
			disclaimer={networkTraffic && <DataNotice onSettingsClick={() => closeModal(true)} />}
		>
			Build aggregation pipelines, optimize queries, analyze schemas, and more. All with the GUI built by - and
			{'\u00a0'}
			for - VeltoDB.
		</MarketingModal>
	);
}

/**
 * The explicit spaces around the link are needed, because JSX drops white space that contains a
 * line break.
 */
const DataNotice = ({ onSettingsClick }: { onSettingsClick: () => void }) => (
	<>
		To help improve our products, anonymous usage data is collected and sent to VeltoDB in accordance with VeltoDB's
		privacy policy.
		<br />
		Manage this behaviour on the Gannet{' '}
		<Link as="button" type="button" hideExternalIcon onClick={onSettingsClick}>
			Settings
		</Link>{' '}
		page.
	</>
);
