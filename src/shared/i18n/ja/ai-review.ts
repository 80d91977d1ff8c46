export const aiReview = {}
