// The same as player_surface, on what a player sees of himself.
#define FIRST_PERSON
#include "player_surface.glsl"
