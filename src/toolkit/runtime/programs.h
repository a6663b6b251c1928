// Starting a program whose arguments are listed in the call, followed by a null pointer:
//
//   btk_spawnl(win::SPAWN_AND_WAIT, "sort", "sort", "names.txt", nullptr);
//
// Functions with a p in their ending search the program along PATH. For those with an e, the
// environment follows the null pointer. Each function calls the replaceable function that takes
// arrays (btk_spawnv and others) and returns its result (platform/win/crt.h).
//
// Only programs outside the repository use this header.
#pragma once

#include <cstdint>

int64_t btk_execl(const char* program, const char* argument, ...);
int64_t btk_execle(const char* program, const char* argument, ...);
int64_t btk_execlp(const char* program, const char* argument, ...);
int64_t btk_execlpe(const char* program, const char* argument, ...);
int64_t btk_spawnl(int mode, const char* program, const char* argument, ...);
int64_t btk_spawnle(int mode, const char* program, const char* argument, ...);
int64_t btk_spawnlp(int mode, const char* program, const char* argument, ...);
int64_t btk_spawnlpe(int mode, const char* program, const char* argument, ...);

int64_t btk_wexecl(const char16_t* program, const char16_t* argument, ...);
int64_t btk_wexecle(const char16_t* program, const char16_t* argument, ...);
int64_t btk_wexeclp(const char16_t* program, const char16_t* argument, ...);
int64_t btk_wexeclpe(const char16_t* program, const char16_t* argument, ...);
int64_t btk_wspawnl(int mode, const char16_t* program, const char16_t* argument, ...);
int64_t btk_wspawnle(int mode, const char16_t* program, const char16_t* argument, ...);
int64_t btk_wspawnlp(int mode, const char16_t* program, const char16_t* argument, ...);
int64_t btk_wspawnlpe(int mode, const char16_t* program, const char16_t* argument, ...);
