// The same as skin, on what a player sees of himself.
#define FIRST_PERSON
#include "skin.glsl"
