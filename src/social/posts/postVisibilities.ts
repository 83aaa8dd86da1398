/** The widest audience first */
export const postVisibilities = ['everyone', 'friends', 'nobody'] as const
export type PostVisibility = (typeof postVisibilities)[number]
