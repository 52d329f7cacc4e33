# Components without scene, renderer or window, one a line.
set(RULES_SOURCES
)
