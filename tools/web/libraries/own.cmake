# What only a browser needs. The C++ library comes first: all others are compiled with it.
include(${SYSTEM}/libraries/standard_library.cmake)

set(sdl atomic audio cpuinfo dynapi events file haptic hidapi joystick libm locale misc power render render/* sensor
    stdlib thread timer video video/yuv2rgb
    audio/disk audio/dummy audio/emscripten filesystem/emscripten haptic/dummy joystick/emscripten loadso/dlopen
    locale/emscripten misc/emscripten power/emscripten sensor/dummy thread/generic timer/unix video/dummy
    video/emscripten)
list(TRANSFORM sdl REPLACE "(.+)" "src/\\1/*.c")
library(sdl2 libsdl2 SOURCES src/*.c ${sdl} INCLUDE include HEADERS include/*.h)

# What Emscripten's driver adds by itself.
foreach(own openal egl epoxy)
    announce(${own} "" "")
endforeach()
install(DIRECTORY ${SYSTEM}/libraries/epoxy DESTINATION include)
