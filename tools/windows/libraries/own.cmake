# What only Windows needs.
include(ExternalProject)

# built(NAME FOLDER [option...]) compiles a library by the build system that it brings.
set(quiet LOG_CONFIGURE ON LOG_BUILD ON LOG_INSTALL ON LOG_OUTPUT_ON_FAILURE ON)
function(built name folder)
    ExternalProject_Add(${name} SOURCE_DIR ${folder} CMAKE_ARGS -DCMAKE_TOOLCHAIN_FILE=${CMAKE_TOOLCHAIN_FILE}
        -DCMAKE_C_COMPILER_LAUNCHER=ccache -DCMAKE_CXX_COMPILER_LAUNCHER=ccache -DCMAKE_BUILD_TYPE=Release
        -DCMAKE_C_FLAGS=-w -DCMAKE_CXX_FLAGS=-w
        -DCMAKE_INSTALL_PREFIX=${CMAKE_INSTALL_PREFIX} -DCMAKE_INSTALL_LIBDIR=lib ${ARGN} ${quiet})
endfunction()

set(MINIZIP_OWN iowin32.c)  # opens packs in folders whose names have Korean letters

# The game asks it for a window, keys and mouse alone. What it brings for Windows is set: its own build would first ask
# the compiler for minutes.
set(sdl atomic core/windows cpuinfo dynapi events file filesystem/windows libm loadso/windows locale locale/windows misc
    misc/windows power power/windows render stdlib thread thread/windows timer timer/windows video video/dummy
    video/windows video/yuv2rgb)
list(TRANSFORM sdl REPLACE "(.+)" "src/\\1/*.c")
set(unused AUDIO HAPTIC HIDAPI JOYSTICK RENDER SENSOR)
list(TRANSFORM unused REPLACE "(.+)" "SDL_\\1_DISABLED=1")
library(sdl2 libsdl2 SOURCES src/*.c ${sdl} src/thread/generic/SDL_syscond.c INCLUDE include src/video/khronos
    HEADERS include/*.h DEFINE HAVE_LIBC DYNAPI_NEEDS_DLOPEN ${unused})

# Sound. Its licence wants a player to be able to replace it and to have its source: both lie beside the program.
# It is looked for when the first sound is made: else nobody who starts the game within its ZIP could be told to unpack.
file(GLOB openal ${SOURCES}/openal-soft_*.orig.tar.gz)
set(beside ${CMAKE_INSTALL_PREFIX}/beside_program)
built(openal ${SOURCES}/openal-soft -DALSOFT_UTILS=OFF -DALSOFT_EXAMPLES=OFF
    INSTALL_COMMAND install -D OpenAL32.dll ${beside}/OpenAL32.dll
    COMMAND install -d ${CMAKE_INSTALL_PREFIX}/lib
    COMMAND ${CMAKE_DLLTOOL} --input-def OpenAL32.def --dllname OpenAL32.dll
        --output-delaylib ${CMAKE_INSTALL_PREFIX}/lib/libOpenAL32.dll.a
    COMMAND install -D -m 644 ${openal} ${beside}/OpenAL32_source.tar.gz)
announce(openal "" -lOpenAL32)

built(googletest /usr/src/googletest -DBUILD_GMOCK=OFF)

# It looks for files of its own where only administrators write.
cmake_host_system_information(RESULT cores QUERY NUMBER_OF_LOGICAL_CORES)
ExternalProject_Add(openssl SOURCE_DIR ${SOURCES}/openssl BUILD_IN_SOURCE ON ${quiet}
    CONFIGURE_COMMAND ./Configure mingw64 no-shared no-tests no-module no-engine no-legacy no-asm no-autoload-config
        CC=ccache\ ${CMAKE_C_COMPILER} AR=${CMAKE_AR} RANLIB=${CMAKE_RANLIB} RC=${CMAKE_RC_COMPILER}
        --prefix=/Windows/openssl --openssldir=/Windows/openssl --libdir=lib
    BUILD_COMMAND make -j${cores} build_libs
    INSTALL_COMMAND make install_dev INSTALLTOP=${CMAKE_INSTALL_PREFIX})

# HTTP, with the certificates that the system trusts.
library(libcurl curl SOURCES lib/*.c lib/v*/*.c INCLUDE include lib LINKS z
    DEFINE BUILDING_LIBCURL CURL_STATICLIB CURL_DISABLE_LDAP USE_OPENSSL HAVE_LIBZ ENABLE_IPV6)
target_include_directories(libcurl PRIVATE ${CMAKE_INSTALL_PREFIX}/include)
add_dependencies(libcurl openssl)
install(DIRECTORY ${SOURCES}/curl/include/curl DESTINATION include FILES_MATCHING PATTERN *.h)

# OpenGL's functions, from their registry.
set(epoxy ${SOURCES}/libepoxy)
execute_process(COMMAND python3 src/gen_dispatch.py --includedir include/epoxy --srcdir src registry/gl.xml
    registry/wgl.xml WORKING_DIRECTORY ${epoxy} COMMAND_ERROR_IS_FATAL ANY)
file(WRITE ${epoxy}/src/config.h "#define ENABLE_EGL 0\n#define ENABLE_GLX 0\n")
library(epoxy libepoxy SOURCES src/dispatch_common.c src/dispatch_wgl.c src/*_generated_dispatch.c INCLUDE include src)
install(DIRECTORY ${epoxy}/include/epoxy DESTINATION include FILES_MATCHING PATTERN *.h)
announce(egl "" "")
