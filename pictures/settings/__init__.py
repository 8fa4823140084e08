"""Where a scene can take place. Each file builds its garden and gives the settings of `photo.develop`."""
