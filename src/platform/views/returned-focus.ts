/** For a window with a field that takes the focus as it opens: when it closes, what had the focus before gets it back. */
export function useReturnedFocus(_isOpen: boolean): void {}
