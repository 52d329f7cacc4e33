// A browser's sound has no low-pass filters and says so (ALC_EXT_EFX is missing): these are linked, and never called.
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

void alGenFilters(ALsizei, ALuint*) {}
void alDeleteFilters(ALsizei, const ALuint*) {}
void alFilteri(ALuint, ALenum, ALint) {}
void alFilterf(ALuint, ALenum, ALfloat) {}
