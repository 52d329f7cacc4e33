# Builds for Windows: Debian's mingw compiles and links. tools/make_toolchain makes the libraries.
set(CMAKE_SYSTEM_NAME Windows)
set(CMAKE_SYSTEM_PROCESSOR x86_64)
cmake_path(SET TOOLCHAIN NORMALIZE ${CMAKE_CURRENT_LIST_DIR}/../../build/windows-toolchain)

set(mingw x86_64-w64-mingw32)
set(CMAKE_C_COMPILER ${mingw}-gcc-posix)
set(CMAKE_CXX_COMPILER ${mingw}-g++-posix)
set(CMAKE_RC_COMPILER ${mingw}-windres)

# Programs need nothing installed: what they are linked with is in them, or beside them, but for Windows' own.
set(CMAKE_EXE_LINKER_FLAGS_INIT -static)
set(CMAKE_SHARED_LINKER_FLAGS_INIT "-static -s")
set(CMAKE_C_FLAGS_INIT "-isystem ${TOOLCHAIN}/include")
set(CMAKE_CXX_FLAGS_INIT "-DCURL_STATICLIB -isystem ${TOOLCHAIN}/include")
set(own kernel32 user32 gdi32 shell32 ole32 oleaut32 uuid advapi32 winmm imm32 version setupapi avrt ksuser opengl32
    ws2_32 crypt32 bcrypt)
list(TRANSFORM own PREPEND -l)
list(JOIN own " " own)
set(CMAKE_CXX_STANDARD_LIBRARIES ${own} CACHE STRING "")
include(${CMAKE_CURRENT_LIST_DIR}/../libraries/search.cmake)
