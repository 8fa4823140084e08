// The controllers' screens have more room around things than others.

export const PREVIEW_PAGE_PADDING = 24
export const PREVIEW_CARD_PADDING = 20
export const PREVIEW_ROW_PADDING_X = 18
export const PREVIEW_ROW_PADDING_Y = 14
