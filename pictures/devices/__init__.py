"""The devices on the cards of the home tab, seen from the same side, in the same light, on the app's own dark."""
