# Components without scene, renderer or window, one a line.
set(RULES_SOURCES
    ballpark/ball_physics.cpp
    ballpark/batting_physics.cpp
    ballpark/field_boundary.cpp
    ballpark/pitch_physics.cpp
    ballpark/stadium_definitions.cpp
)
