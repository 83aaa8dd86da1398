/** The widest audience first */
export const postVisibilities = ['everyone', 'friends', 'nobody'] as const
export type PostVisibility = (typeof postVisibilities)[number]

/**
 * The place in the list decides: 0 is wider than 2, equals are not.
 */
export const isWider = (one: PostVisibility, other: PostVisibility): boolean =>
  postVisibilities.indexOf(one) < postVisibilities.indexOf(other)
