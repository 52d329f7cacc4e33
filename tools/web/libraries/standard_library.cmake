# The C++ library with its exceptions, as one file: libc++.a.
set(llvm ${SOURCES}/llvm-toolchain-19)
set(headers ${llvm}/libcxx/include)

file(WRITE ${headers}/__config_site "#pragma once
#define _LIBCPP_ABI_VERSION 2
#define _LIBCPP_ABI_NAMESPACE __2
#define _LIBCPP_HAS_MUSL_LIBC
#define _LIBCPP_HAS_THREAD_API_PTHREAD
#define _LIBCPP_HAS_NO_VENDOR_AVAILABILITY_ANNOTATIONS
#define _LIBCPP_HAS_NO_TIME_ZONE_DATABASE
#define _LIBCPP_PSTL_BACKEND_SERIAL
#define _LIBCPP_HARDENING_MODE_DEFAULT 2
")
file(COPY_FILE ${llvm}/libcxx/vendor/llvm/default_assertion_handler.in ${headers}/__assertion_handler)

file(GLOB files ${llvm}/libcxx/src/*.cpp ${llvm}/libcxx/src/filesystem/*.cpp ${llvm}/libcxx/src/ryu/*.cpp
    ${llvm}/libcxxabi/src/*.cpp)
list(FILTER files EXCLUDE REGEX "/(cxa_noexception|new|int128_builtins)\\.cpp$")
add_library(c++ STATIC ${files} ${llvm}/libunwind/src/Unwind-wasm.c
    ${SYSTEM}/libraries/main.c ${SYSTEM}/libraries/setjmp.c)
target_include_directories(c++ BEFORE PRIVATE ${headers} ${llvm}/libcxx/src ${llvm}/libcxxabi/include
    ${llvm}/libunwind/include)
target_compile_definitions(c++ PRIVATE _LIBUNWIND_HIDE_SYMBOLS _LIBCPP_BUILDING_LIBRARY LIBCXX_BUILDING_LIBCXXABI)
target_compile_options(c++ PRIVATE $<$<COMPILE_LANGUAGE:CXX>:-include$<SEMICOLON>unistd.h>)
install(TARGETS c++ ARCHIVE DESTINATION lib)
install(DIRECTORY ${headers}/ DESTINATION include/c++/v1)
install(FILES ${llvm}/libcxxabi/include/cxxabi.h ${llvm}/libcxxabi/include/__cxxabi_config.h DESTINATION include/c++/v1)
include_directories(SYSTEM $<$<COMPILE_LANGUAGE:CXX>:${headers}>)  # for the libraries in C++
