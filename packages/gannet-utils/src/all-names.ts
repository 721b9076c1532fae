/** The names of a type's members as a list. Where one is missing, or is no member, it doesn't compile. */
export const allNames = <Name extends string>(names: Record<Name, true>): Name[] => Object.keys(names) as Name[];
