/** What an option such as `authMechanismProperties` holds: keys with values, as in "SERVICE_NAME:db,CANONICALIZE_HOST_NAME:true". */
export class CommaAndColonSeparatedRecord extends Map<string, string> {
	constructor(text?: string | null) {
		super();
		for (const entry of text ? text.split(',') : []) {
			const [key] = entry.split(':', 1);
			if (entry) this.set(key, entry.slice(key.length + 1));
		}
	}

	override toString(): string {
		return Array.from(this, ([key, value]) => `${key}:${value}`).join(',');
	}
}
