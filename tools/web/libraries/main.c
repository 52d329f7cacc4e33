// clang-19 calls main(int, char**) by another name than Emscripten, which would find none and link an empty program.
int __main_argc_argv(int argc, char** argv);
int start(int argc, char** argv) __asm__("main");
int start(int argc, char** argv) { return __main_argc_argv(argc, argv); }
