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

# The game asks it for a window, keys and mouse alone. What it tells pkg-config itself makes programs without a console.
set(unused SHARED TEST AUDIO DIRECTX HAPTIC HIDAPI JOYSTICK RENDER SENSOR VULKAN)
list(TRANSFORM unused REPLACE "(.+)" "-DSDL_\\1=OFF")
built(sdl ${SOURCES}/libsdl2 ${unused})
announce(sdl2 "" -lSDL2 "-I\${pcfiledir}/../../include/SDL2")

# Sound. This release asks for a newer CMake than it needs.
file(READ ${SOURCES}/openal-soft/CMakeLists.txt openal)
string(REGEX REPLACE "\\$<BUILD_LOCAL_INTERFACE:([^>]+)>" "\\1" openal "${openal}")
file(WRITE ${SOURCES}/openal-soft/CMakeLists.txt "${openal}")
built(openal ${SOURCES}/openal-soft -DLIBTYPE=STATIC -DALSOFT_INSTALL=OFF -DALSOFT_UTILS=OFF -DALSOFT_EXAMPLES=OFF
    INSTALL_COMMAND install -D libOpenAL32.a ${CMAKE_INSTALL_PREFIX}/lib/libOpenAL32.a)
announce(openal "" -lOpenAL32 -DAL_LIBTYPE_STATIC)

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
