# Components without scene, renderer or window, one a line.
set(RULES_SOURCES
    ballpark/ball_physics.cpp
    ballpark/batting_physics.cpp
    ballpark/field_boundary.cpp
    ballpark/pitch_physics.cpp
    ballpark/stadium_definitions.cpp
    defence/baserunning_read.cpp
    defence/defense_assignments.cpp
    fielding/catch_timing.cpp
    fielding/fielding_focus.cpp
    fielding/fielding_opportunities.cpp
    match/match_rules.cpp
    match/pitcher_state.cpp
    match/runner_spacing.cpp
)
