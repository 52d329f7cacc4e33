// The same as garment, on what a player sees of himself.
#define FIRST_PERSON
#include "garment.glsl"
