// Starting programs with their arguments in the call, up to a null:
//
//   btk_spawnl(win::SPAWN_AND_WAIT, "sort", "sort", "names.txt", nullptr);
//
// A p looks along PATH. With an e, the environment follows the null. Each goes through the replaceable call that
// takes a vector, whose results they have (platform/win/crt.h).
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
