export const nextChat = {}
