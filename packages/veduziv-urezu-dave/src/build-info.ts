/** What a server tells of itself in its answer to `buildInfo`. */
export interface BuildInfo {
	version?: string;
	gitVersion?: string;
	modules?: string[];
	dataLake?: { version?: string };
	buildEnvironment?: { target_os?: string; target_arch?: string };
}

/**
 * Spreading undefined adds no key, so `dlVersion` is absent without a data lake.
 */
export const getDataLake = ({ dataLake }: BuildInfo): { isDataLake: boolean; dlVersion?: string } => ({
	isDataLake: Boolean(dataLake),
	...(dataLake && { dlVersion: dataLake.version }),
});

/**
 * Either sign is enough, and a server that reports neither field gives false.
 */
export const isEnterprise = ({ gitVersion, modules }: BuildInfo): boolean =>
	Boolean(gitVersion?.includes('enterprise') || modules?.includes('enterprise'));

/**
 * A field that the server leaves out becomes null, not undefined.
 */
export const getBuildEnv = ({
	buildEnvironment,
}: BuildInfo): { serverOs: string | null; serverArch: string | null } => ({
	serverOs: buildEnvironment?.target_os ?? null,
	serverArch: buildEnvironment?.target_arch ?? null,
});
